// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ZyvoJSBridge } from '@bridge';
import { natures, type CommandName } from '@protocol';
import { failureText } from '../base/failureText';
import { FileNode } from '../model/fileNode';
import { showAsked, unasked } from './asked';
import { BaseService } from './baseService';
import { callCommands } from './callCommands';
import { createDiskService } from './diskService';
import { FilePreviewService } from './filePreviewService';
import { IndepPwdService } from './indepPwdService';
import { NoteService } from './noteService';
import { SearchService } from './searchService';
import { ShareService } from './shareService';
import { TeamMailService } from './teamMailService';
import { TeamService } from './teamService';
import { TeamVerifyService } from './teamVerifyService';

/** Shown by the editor or the list of transfers. */
const OWN_WAYS = ['addNote', 'modifyNote', 'preUploadShareDirFile'];

/**
 * Each service gets an empty space. A service that is not in this list has none of its calls
 * tested.
 */
const services: object[] = [
  createDiskService({}),
  new FilePreviewService({}),
  new IndepPwdService({}),
  new NoteService({}),
  new SearchService({}),
  new ShareService({}),
  new TeamMailService({}),
  new TeamService({}),
  new TeamVerifyService({}),
];

type Call = (...given: unknown[]) => PromiseLike<unknown>;

const calls = services.flatMap((service) => {
  // A call may sit on the object itself or on its direct prototype, so both are read.
  const own = [
    ...Object.keys(service),
    ...Object.getOwnPropertyNames(Object.getPrototypeOf(service)),
  ];
  // This drops what the base class offers, and `constructor` with it, since that name is in the
  // base prototype too.
  const names = own.filter((name) => !(name in BaseService.prototype || name.startsWith('_')));
  return names
    .filter((name) => typeof Reflect.get(service, name) === 'function')
    .filter((name) => !OWN_WAYS.includes(name))
    .map((name) => [name, (Reflect.get(service, name) as Call).bind(service)] as const);
});

const entry = { getId: () => 'e', getOriData: () => ({}) };
const node = Object.assign(new FileNode({ file_id: 'f', filename: 'a.txt' }), entry);
/** Whatever a request may be told. */
const anything = new Proxy({}, { get: (_target, field) => valueOf(String(field)) });
/**
 * Picks a value by the field's name: `fileNodes` gives `[node]`, `selectedList` gives `[entry]`,
 * and `dirKey` gives the string 'dirKey'.
 */
function valueOf(field: string): unknown {
  if (/nodes$/i.test(field)) return [node];
  return /(list|items)$/i.test(field) ? [entry] : field;
}

let sent: CommandName[] = [];
const shown = vi.fn();
showAsked(shown);

/**
 * Notes the command at once but answers after 2000 ms, so that a second press at 600 ms finds the
 * first still waiting. A call without a known command is answered but not noted.
 */
function answer(name?: CommandName) {
  if (name) sent.push(name);
  return new Promise((resolve) => setTimeout(() => resolve({}), 2000));
}
const group = new Proxy(
  {},
  { get: (_target, call: keyof typeof callCommands) => () => answer(callCommands[call]) },
);
const sdk: object = new Proxy(
  {},
  { get: (_target, part) => (part === 'inSpace' ? () => sdk : group) },
);
const relq = { invoke: ({ name }: { name: CommandName }) => answer(name) };
window.ZyvoJSBridge = { relq, sdk } as unknown as ZyvoJSBridge;

beforeEach(() => {
  vi.useFakeTimers();
  sent = [];
  shown.mockClear();
});
afterEach(() => void vi.useRealTimers());

/** Those that send a change for which somebody waits. */
const changes = calls.filter(([, call]) => {
  // `it.each` needs its list before the tests run, so each call is tried out here, outside
  // `beforeEach`.
  sent = [];
  // The async wrapper turns a direct throw into a rejection, which is then dropped. `sent` is read
  // right afterwards, so only commands sent without waiting count.
  unasked(() => void (async () => call(anything))().catch(() => {}));
  return sent.some((name) => natures[name].does !== 'reads' && !natures[name].unseen);
});

it.each(changes)('shows "%s", and sends it once for two presses', async (_name, change) => {
  const press = async () =>
    change(anything).then(
      () => 'done',
      (failure) => failureText(failure, 'failed'),
    );
  const first = press();
  await vi.advanceTimersByTimeAsync(600);
  const second = press();
  expect(shown).toHaveBeenCalled();
  // By now 5600 ms have passed; even a second request, sent at 600 ms, was answered at 2600 ms.
  await vi.advanceTimersByTimeAsync(5000);
  const isCopy = natures[sent[0]].does === 'copies';
  expect(sent).toHaveLength(isCopy ? 2 : 1);
  // For a change that is no copy, the second press gets the answer, and the first one fails with
  // an empty text, so nothing is shown for it.
  expect([await first, await second]).toEqual([isCopy ? 'done' : '', 'done']);
});
