import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { guardWork } from '@core/unsavedWork';
import type { WindowEvents } from '@core/windowEvents';
import { keepKeys, TEXTS } from '@shared/gestures';
import { changesInTurn } from '@shared/requests/asked';
import { choicesUnderWay } from '@shared/requests/choose';
import { countDialogs } from '@shared/ui';

type Facade = Record<string, (...args: never[]) => unknown>;

/** What carries out the events that the user can set off in the first moments. */
const takers = [
  taker(['operator:action'], async () => {
    const { batchesUnderWay, operator } = await import('@operations');
    carryOut('operator:action', operator);
    guardWork(batchesUnderWay);
  }),
  taker(['teamOperator:action'], async () =>
    carryOut('teamOperator:action', (await import('@operations/team')).teamOperator),
  ),
  taker(
    [
      'upload:uploadfile',
      'upload:uploadfolder',
      'upload:dndUpload',
      'upload:shellUpload',
      'offline:download',
    ],
    () => import('@views/taskmanager'),
  ),
];

/**
 * Done at once, so that a later wish can't overtake it, a quit waits for it, and a crash hardly loses it. Enter is
 * meant for the question that a wish opens, and no longer for the list.
 */
export function takeFirstWishes(): void {
  keepKeys(isForQuestion);
  guardWork(choicesUnderWay);
  guardWork(changesInTurn);
  for (const { isThere, save } of takers) {
    guardWork({ isThere, save });
    store.watch(isThere, (isWished) => {
      if (isWished) void save();
    });
  }
}

function isForQuestion({ key, target }: KeyboardEvent): boolean {
  const isInText = target instanceof Element && target.closest(TEXTS) !== null;
  return key === 'Enter' && !isInText && takers.some(({ isThere }) => isThere());
}

/** Loads what the user can't need in the first moments. What fails to load stays away. */
export function loadDelayedModules(): void {
  for (const { save } of takers) void save();
  void load(() => import('@views/search'));
  void load(takeUpDrafts);
  void load(() => import('@views/safebox').then(() => store.dispatch('safebox/loadPubicKey')));
}

/** What a crash has kept from the service goes there now, and does not wait for the user to come by. */
async function takeUpDrafts(): Promise<void> {
  const { hasDrafts } = await import('@features/notes/drafts');
  if (await hasDrafts()) await import('@views/zvnote');
}

const load = (start: () => Promise<unknown>) =>
  start().catch((error: unknown) => console.error(error));

/** Events that wait are its work. Once it is loaded they are done at once; nobody waits for those that nobody took. */
function taker(events: (keyof WindowEvents)[], start: () => Promise<unknown>) {
  let loaded: Promise<unknown> | undefined;
  return {
    isThere: () => emitter.isHolding(...events),
    save: () => (loaded ??= load(start).then(() => emitter.release(...events))),
  };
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
