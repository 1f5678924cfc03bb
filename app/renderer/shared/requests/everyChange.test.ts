// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ZyvoJSBridge } from '@bridge';
import { failureText } from '../base/failureText';
import { FileNode } from '../model/fileNode';
import { showAsked } from './asked';
import { BaseService } from './baseService';
import { createDiskService } from './diskService';
import { FilePreviewService } from './filePreviewService';
import { IndepPwdService } from './indepPwdService';
import { NoteService } from './noteService';
import { SearchService } from './searchService';
import { ShareService } from './shareService';
import { TeamMailService } from './teamMailService';
import { TeamService } from './teamService';
import { TeamVerifyService } from './teamVerifyService';

const READS = /^(fetch|check|query|search|get|request|open|refresh)|Bt(TorrentFile)$/;
const COPIES = /copy|importFrom/i;
/** Shown by the editor, the list of transfers or the offline downloads, or waited for by nobody. */
const OWN_WAYS = [
  'addNote',
  'cancelDecompress',
  'closeNotionBar',
  'continueOfflineDownloadTask',
  'deleteOfflineDownloadTask',
  'modifyNote',
  'notePreUpload',
  'preUploadShareDirFile',
];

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

const changes = services.flatMap((service) => {
  const own = [
    ...Object.keys(service),
    ...Object.getOwnPropertyNames(Object.getPrototypeOf(service)),
  ];
  const calls = own.filter((name) => !(name in BaseService.prototype || name.startsWith('_')));
  return calls
    .filter((name) => typeof Reflect.get(service, name) === 'function')
    .filter((name) => !READS.test(name) && !OWN_WAYS.includes(name))
    .map((name) => [name, (Reflect.get(service, name) as Call).bind(service)] as const);
});

const entry = { getId: () => 'e', getOriData: () => ({}) };
const node = Object.assign(new FileNode({ file_id: 'f', filename: 'a.txt' }), entry);
/** Whatever a request may be told. */
const anything = new Proxy({}, { get: (_target, field) => valueOf(String(field)) });
function valueOf(field: string): unknown {
  if (/nodes$/i.test(field)) return [node];
  return /(list|items)$/i.test(field) ? [entry] : field;
}

let sent: string[];
const shown = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  sent = [];
  shown.mockClear();
  const answer = (name: string) => {
    sent.push(name);
    return new Promise((resolve) => setTimeout(() => resolve({}), 2000));
  };
  const group = new Proxy({}, { get: (_target, call) => () => answer(String(call)) });
  const sdk: object = new Proxy(
    {},
    { get: (_target, part) => (part === 'inSpace' ? () => sdk : group) },
  );
  const relq = { invoke: ({ name }: { name: string }) => answer(name) };
  window.ZyvoJSBridge = { relq, sdk } as unknown as ZyvoJSBridge;
  showAsked(shown);
});
afterEach(() => void vi.useRealTimers());

it.each(changes)('shows "%s", and sends it once for two presses', async (name, change) => {
  const press = async () =>
    change(anything).then(
      () => 'done',
      (failure) => failureText(failure, 'failed'),
    );
  const first = press();
  await vi.advanceTimersByTimeAsync(600);
  const second = press();
  expect(shown).toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(5000);
  const isCopy = COPIES.test(name);
  expect(sent).toHaveLength(isCopy ? 2 : 1);
  expect([await first, await second]).toEqual([isCopy ? 'done' : '', 'done']);
});
