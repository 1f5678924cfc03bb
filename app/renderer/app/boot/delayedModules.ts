import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { guardWork } from '@core/unsavedWork';
import type { WindowEvents } from '@core/windowEvents';
import { choicesUnderWay } from '@shared/requests/choose';
import { countDialogs } from '@shared/ui';

type Facade = Record<string, (...args: never[]) => unknown>;

const transferEvents: (keyof WindowEvents)[] = [
  'upload:uploadfile',
  'upload:uploadfolder',
  'upload:dndUpload',
  'upload:shellUpload',
  'offline:download',
];

const loadTransfers = () => load(() => import('@views/taskmanager'), transferEvents);

/** What is dropped before the transfers are loaded isn't lost with a quit, and is recorded soon for a crash. */
export function guardFirstUploads(): void {
  const isThere = () => emitter.isHolding('upload:dndUpload', 'upload:shellUpload');
  guardWork({ isThere, save: loadTransfers });
  store.watch(isThere, (isDropped) => {
    if (isDropped) void loadTransfers();
  });
}

/** Loads what the user can't need in the first moments. What fails to load stays away. */
export function loadDelayedModules(): void {
  guardWork(choicesUnderWay);
  void load(async () => {
    const { batchesUnderWay, operator } = await import('@operations');
    carryOut('operator:action', operator);
    guardWork(batchesUnderWay);
  }, ['operator:action']);
  void load(
    async () => carryOut('teamOperator:action', (await import('@operations/team')).teamOperator),
    ['teamOperator:action'],
  );
  void loadTransfers();
  void load(() => import('@views/search'), []);
  void load(takeUpDrafts, []);
  void load(() => import('@views/safebox').then(() => store.dispatch('safebox/loadPubicKey')), []);
}

/** What a crash has kept from the service goes there now, and does not wait for the user to come by. */
async function takeUpDrafts(): Promise<void> {
  const { hasDrafts } = await import('@features/notes/drafts');
  if (await hasDrafts()) await import('@views/zvnote');
}

/** From then on events are done at once; nobody waits for those that nobody took. */
async function load(start: () => Promise<unknown>, events: (keyof WindowEvents)[]): Promise<void> {
  await start().catch((error: unknown) => console.error(error));
  emitter.release(...events);
}

/**
 * The first argument names the operation; a name that the facade lacks is ignored. Whoever presses the same for the
 * same selection again, while nothing has opened yet, has asked once.
 */
export function carryOut(event: 'operator:action' | 'teamOperator:action', facade: Facade): void {
  let last: unknown[] = [];
  emitter.on(event, (name: string, ...args: unknown[]) => {
    if (!Object.hasOwn(facade, name)) return;
    const wish = [name, args[0], countDialogs()];
    if (Array.isArray(args[0]) && wish.every((part, index) => part === last[index])) return;
    last = wish;
    void Promise.resolve(facade[name]!(...(args as never[]))).finally(() => {
      if (last === wish) last = [];
    });
  });
}
