// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { placeIn, startTestWindow } from '@core/testWindow';
import { teamModule, TeamNode } from '@features/team';
import { operator } from '@operations';
import { teamOperator } from '@operations/team';
import { natures, type CommandName } from '@protocol';
import { storage } from '@shared/base/storage';
import { FileNode } from '@shared/model/fileNode';
import { showAsked } from '@shared/requests/asked';
import { groupSpace, registerSpace, teamSpace } from '@shared/spaces';
import { showWhile, zvProgress, zvToast } from '@shared/ui';
import { carryOut } from './delayedModules';

/**
 * Every faked answer takes this long. The second click at 600 ms and the look at 1200 ms both come
 * before the first answer, so a sign must not depend on one.
 */
const SLOWNESS = 2000;
const BETWEEN_CLICKS = 600;
const PATIENCE = 1200;

interface Command {
  name: CommandName;
  data: { file_list?: object[] };
}

/**
 * One operation's expectations. An empty line means that no sign appears and the service changes
 * nothing.
 */
interface Line {
  /** What the operation is given before its options. */
  given?: () => unknown[];
  /**
   * Laid over the place the test chooses, so a line can replace that place as well as add a
   * payload.
   */
  options?: object;
  /** What people see within a second or so. Nothing where nobody waits. */
  sign?: 'progress' | 'dialog' | 'page';
  /** What the service is to carry out after two clicks. */
  changes?: string[];
}

const keys = { pdir_key: 'from', ppdir_key: 'top' };
const file = (name: string) => new FileNode({ ...keys, file_id: name, filename: name });
const folder = (name: string) => new FileNode({ ...keys, dir_key: name, dir_name: name });
/**
 * A folder that exists only in the list so far, with its name still typed in as a temporary one.
 */
const unnamed = () => {
  const placeholder = new FileNode({
    ...keys,
    dir_key: '__temp__',
    dir_name: '',
    tempcreate: true,
  });
  placeholder.setTempname('new');
  return [[placeholder]];
};
/**
 * The node keeps its old name and carries the new one beside it, so there is a difference to
 * submit.
 */
const renamed = () => {
  const node = file('a.txt');
  node.setTempname('b.txt');
  return [[node]];
};
/**
 * What moveTo and copyTo take: the nodes first, then the folder they go to.
 */
const passage = () => [[file('a.txt')], folder('to')];
const team = new TeamNode({ team_uin: 1, dir_key: 't' });
const link = { given: () => [], options: { payload: { shareKey: 'key', fileId: 'f' } } };

/**
 * Typed by the keys of the operator, so a new operation does not compile until its behaviour is
 * described here.
 */
const lines: Record<keyof typeof operator, Line> = {
  create: { given: unnamed, sign: 'progress', changes: ['createDirReqRsp'] },
  createDocument: { given: () => ['doc'], sign: 'page' },
  remove: { sign: 'dialog' },
  rename: {},
  submitRename: { given: renamed, sign: 'progress', changes: ['modifyFile'] },
  move: { sign: 'dialog' },
  moveTo: { given: passage, sign: 'progress', changes: ['moveDirFile'] },
  moveOutSafebox: { sign: 'dialog' },
  move2safebox: { sign: 'dialog' },
  copy: {},
  // Two of them mean two copies.
  paste: { given: () => [folder('to')], sign: 'progress', changes: ['copyDirFile', 'copyDirFile'] },
  cut: {},
  copyTo: { given: passage, sign: 'progress', changes: ['copyDirFile'] },
  copyToTeam: { options: { payload: team }, sign: 'dialog' },
  download: { sign: 'dialog' },
  downloadTurbo: { sign: 'dialog' },
  downloadNormal: { sign: 'dialog' },
  location: { sign: 'progress' },
  edit: {},
  share: { sign: 'progress', changes: ['ZyvoShareAddV2'] },
  shareEdit: { sign: 'progress', changes: ['ZyvoDocGetDocKey'] },
  preview: { given: () => [[file('a.pdf')]], sign: 'progress' },
  // The document's row shows how far it is.
  onlineEdit: {},
  cancelOnlineEdit: { given: () => [file('a.docx')] },
  add2sharedir: { sign: 'dialog' },
  store2zyvo: { options: placeIn('sharedir'), sign: 'dialog' },
  inbox: { given: () => [[folder('f')]], sign: 'progress', changes: ['ZyvoInboxAdd'] },
  decompress: {
    given: () => [[file('a.zip')]],
    sign: 'progress',
    changes: ['FilePreviewCompressedFileDecompress'],
  },
  closeInbox: { given: () => [[folder('f')]], sign: 'dialog' },
  // It asks nothing but this computer.
  explore: { given: () => [{ getDestPath: () => '/tmp', getName: () => 'a' }] },
  pdfTransfer: {
    given: () => [[file('a.pdf')]],
    options: { payload: 'word' },
    sign: 'dialog',
    changes: ['PdfConvertOffice'],
  },
  fileInfo: { sign: 'dialog' },
  saveShared: { ...link, sign: 'progress' },
  playShared: { ...link, sign: 'progress' },
};

/** What a team's pages do in a way of their own. */
const teamLines: Record<string, Line> = {
  location: { sign: 'progress' },
  share: { sign: 'progress', changes: ['addShareLink'] },
  // The document's row shows how far it is.
  edit: {},
  preview: { given: () => [[file('a.pdf')]], sign: 'page' },
  restore: { sign: 'dialog' },
};

/**
 * A team operation that is the very same function as one of the drive is tested there already.
 * Only those that differ get a case of their own.
 */
const drives: unknown[] = Object.values(operator);
/**
 * Each row gives the event, the operation's name and its line. A team operation without an entry
 * in teamLines fails when its test takes the line apart.
 */
const gestures = [
  ...Object.entries(lines).map(([name, line]) => ['operator:action', name, line] as const),
  ...Object.entries(teamOperator)
    .filter(([, operation]) => !drives.includes(operation))
    .map(([name]) => ['teamOperator:action', name, teamLines[name]!] as const),
];

let changes: string[];
let said: unknown[];
let pages: unknown[];
/**
 * Stands for the clipboard's content: the id given by the last copy, handed back when something is
 * pasted.
 */
let copied: number;

store.registerModule('team', teamModule);
carryOut('operator:action', operator);
carryOut('teamOperator:action', teamOperator);

beforeEach(() => {
  // Only these clocks stand still. Whatever is not listed, such as setImmediate and promises, goes
  // on in real time.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance', 'Date'] });
  [changes, said, pages] = [[], [], []];
  const answer = <Answer>(value: Answer) =>
    new Promise<Answer>((resolve) => setTimeout(() => resolve(value), SLOWNESS));
  // Notes the change when the request is made, not when it is answered, so a second request counts
  // even while the first is under way.
  const change = (name: string, result: object) => () => {
    changes.push(name);
    return answer(result);
  };
  const done = { file_list: [{ file_id: 'a.txt', retcode: 0 }] };
  startTestWindow({
    'relq.invoke'({ name }: Command) {
      // Commands that only read may be repeated freely and are not counted.
      if (natures[name].does !== 'reads') changes.push(name);
      const task = { status: 100, decompress_status: 0 };
      // One object answers every command, so it carries the fields of several replies at once.
      return answer({ ...task, doc_item: { doc_key: 'k' }, download_url: 'http://p' });
    },
    'sdk.disk.createDirReqRsp': change('createDirReqRsp', { dir_key: 'new', dir_name: 'new' }),
    'sdk.disk.modifyFile': change('modifyFile', {}),
    'sdk.disk.moveDirFile': change('moveDirFile', done),
    'sdk.disk.copyDirFile': change('copyDirFile', done),
    'sdk.disk.fetchDirPath': () => answer({ items: [{ dir_key: 'top' }] }),
    'sdk.disk.fetchDirList': () => answer({ dir_list: [] }),
    'sdk.disk.addShareLink': change('addShareLink', {}),
    // The download of what is edited, which may begin before its test ends.
    'sdk.disk.checkDownloadFile': () => new Promise(() => {}),
    'clipboard.copy': (id: number) => void (copied = id),
    'clipboard.cut': () => {},
    'clipboard.getPasteValue': async () => ({ type: 'placeHolder', context: copied }),
    'clipboard.paste': async () => ({ type: 'placeHolder', context: copied, done() {} }),
    'preferences.getSkipDownloadPathSelection': async () => false,
    'preferences.getDefaultDownloadPath': async () => '/tmp',
    'fs.pathKinds': async () => ['file'],
    'fs.openSaveDirectory': () => {},
    'env.localEditPath': '/tmp',
    'ui.preview': (wish: unknown) => void pages.push(wish),
    'ui.player': () => ({ on() {}, play: () => answer({}) }),
  });
  // Lets running requests show themselves as they do on the real page; without it the progress
  // sign would be missing for them.
  showAsked((request, since) => void showWhile(request, undefined, since));
  registerSpace('sharedir', () => groupSpace({ share_root_dir_uin: 1, share_root_dir_key: 'g' }));
  storage.set('isNewUser', 'no');
  registerSpace('teamFile', () => teamSpace(1));
  // A terabyte free (2 ** 40 bytes, none used), so no operation stops for want of room.
  Object.assign(store.state.userInfo, { loaded: true, total_space: 2 ** 40, used_space: 0 });
  // Actions of the store do nothing here, so the recorded changes come from the operations
  // themselves.
  vi.spyOn(store, 'dispatch').mockResolvedValue(undefined);
  const view = { commit() {}, dispatch() {}, refresh: async () => {}, rootFolder: () => undefined };
  vi.spyOn(store, 'view').mockReturnValue(view as never);
  vi.spyOn(window, 'open').mockImplementation((address) => void pages.push(address) as never);
  for (const kind of ['ok', 'error', 'info', 'warn'] as const) {
    // Toasts without a text are not counted as something said.
    vi.spyOn(zvToast, kind).mockImplementation((text) => void (text && said.push(text)));
  }
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

const dialog = () => document.querySelector('[role=dialog]');
/**
 * A dialog counts before progress and progress before a page, so only the foremost sign is
 * reported when several are there.
 */
function sign(): Line['sign'] {
  if (dialog()) return 'dialog';
  if (zvProgress.isProgressing()) return 'progress';
  return pages.length > 0 ? 'page' : undefined;
}

/**
 * Modules load in real time, which the faked clock does not move. Those already requested must
 * arrive before time passes, or their timers would not exist yet; those requested meanwhile are
 * awaited afterwards.
 */
async function pass(milliseconds: number): Promise<void> {
  await vi.dynamicImportSettled();
  await vi.advanceTimersByTimeAsync(milliseconds);
  await vi.dynamicImportSettled();
}

it.each(gestures)(
  'shows soon what "%s" does for "%s", and does it once',
  async (event, name, line) => {
    const { given = () => [[file('a.txt')]], options } = line;
    const place = event === 'operator:action' ? placeIn() : placeIn('teamFile', { team });
    // Fills the clipboard before each case, because paste would otherwise have nothing to insert.
    emitter.emit('operator:action', 'copy', [file('a.txt')], placeIn());
    const args = [...given(), { ...place, ...options }] as never as [never, never];
    const button = document.body.appendChild(document.createElement('button'));
    button.addEventListener('click', () =>
      emitter.emit(event as 'operator:action', name as 'remove', ...args),
    );
    button.click();
    await pass(BETWEEN_CLICKS);
    // A dialog covers what was clicked, and so does a page.
    if (!sign() || sign() === 'progress') button.click();
    // Adds the remaining 600 ms, so the look comes 1200 ms after the first click.
    await pass(PATIENCE - BETWEEN_CLICKS);
    expect(sign()).toBe(line.sign);
    // Long enough for ten answers one after another, so a late second change would show up as
    // well.
    await pass(20_000);
    expect(changes).toEqual(line.changes ?? []);
    // At most one message for each change, or a single one where nothing is changed.
    expect(said.length).toBeLessThanOrEqual(line.changes?.length ?? 1);
    // A dialog left in the page would pass for the sign of the next operation.
    document.querySelectorAll('[role=dialog]').forEach((each) => each.remove());
    button.remove();
  },
);
