// @vitest-environment happy-dom
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { nextTick } from 'vue';
import type { Change } from '@core/changes';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { placeIn, startTestWindow } from '@core/testWindow';
import { resultCodes } from '@protocol/resultCodes';
import { storage } from '@shared/base/storage';
import { FileNode } from '@shared/model/fileNode';
import {
  driveSpace,
  registerSpace,
  safeboxSpace,
  teamSpace,
  type BatchAnswer,
} from '@shared/spaces';
import { provideLeads, zvConfirm, zvProgress, zvToast, type Leads } from '@shared/ui';
import { folderContent } from '@transfer/download';
import { pasteAvaliable, reserveClipboard } from './copyPaste';
import type { DownloadWishes } from './download';
import { batchesUnderWay, operator } from './index';
import { runBatch } from './runBatch';

/** The tests are told of changes as the views are. */
vi.mock('@core/changes', () => ({
  // Writes a change as one line, such as "safebox without a with more in root", leaving out the
  // parts it doesn't have. The mock is hoisted above the declarations, but `told` and `namesOf`
  // are read only when a change is announced, by which time they exist.
  announce: ({ space, gone, into }: Change) =>
    told.push(
      [space.home.alias, gone && `without ${namesOf(gone)}`, into && `with more in ${into}`]
        .filter(Boolean)
        .join(' '),
    ),
}));

/**
 * For waits on work that is put off for a while, longer than the default of `vi.waitFor`.
 */
const LONG = { timeout: 20_000 };

type Command = { name: string; data: Record<string, unknown> };

const file = (id: string) => new FileNode({ file_id: id, filename: id, pdir_key: 'from' });
const folder = (key: string) => new FileNode({ dir_key: key, dir_name: key, pdir_key: 'from' });
/**
 * An ordinary file whose `isNote` is overridden on the object itself.
 */
const note = () => Object.assign(file('note'), { isNote: () => true });
/**
 * An answer that reports success for each node given, folders included, as entries of the file
 * list.
 */
const allDone = (nodes: readonly FileNode[]): BatchAnswer => ({
  file_list: nodes.map((node) => ({ file_id: node.getId(), retcode: 0 })),
});
const namesOf = (nodes: readonly FileNode[]) => nodes.map((node) => node.getId()).join();
const progressLine = () => document.querySelector('.zv-progress')?.textContent?.trim();

/**
 * Toasts, announced changes and calls to the views in the order in which they happen, so that a
 * test can check the sequence as a whole.
 */
let told: string[];
/** What the service says of any item. */
let inCloud: object;
/**
 * When set, the fake service throws it instead of answering. The command is recorded all the same.
 */
let refusal: { ret: number; msg: string } | undefined;
let commands: Command[];
/**
 * What has been offered to the system's clipboard, oldest first. Tests call `pasted` themselves,
 * as the host does when something is pasted outside.
 */
let clipboard: { id: number; pasted: (id: number, folder: string) => void }[];

beforeEach(() => {
  vi.restoreAllMocks();
  [told, commands, clipboard, refusal, inCloud] = [[], [], [], undefined, {}];
  const offer = (id: number, pasted: () => void) => void clipboard.push({ id, pasted });
  startTestWindow({
    'relq.invoke': async (command: Command) => {
      commands.push(command);
      if (refusal) throw refusal;
      // `inCloud` is spread last, so a test can add to the answer or replace parts of it.
      return { safe_token: 'fresh', safe_rsp: allDone([file('a')]), items: [], ...inCloud };
    },
    'sdk.disk.fetchDirPath': async () => ({ items: [{ dir_key: 'TOP' }, { dir_key: 'to' }] }),
    'sdk.disk.createSafeBoxDir': async () => ({ safe_rsp: { dir_key: 'new', dir_name: 'new' } }),
    'sdk.disk.fetchSafeBoxList': async () => ({ safe_rsp: { dir_list: [{}] } }),
    'clipboard.copy': offer,
    'clipboard.cut': offer,
    'clipboard.getPasteValue': async () => ({ type: 'placeHolder', context: clipboard[0]!.id }),
  });
  vi.spyOn(store, 'dispatch').mockResolvedValue(undefined);
  vi.spyOn(store, 'view').mockImplementation((alias) => {
    // Arrays are written as their ids and other objects are left out. A call without an argument
    // is written with "undefined", which is why a refresh reads "disk/refresh undefined" in the
    // expectations.
    const tell = (name: string, given?: unknown) => {
      const subject = Array.isArray(given) ? namesOf(given as FileNode[]) : given;
      told.push(`${alias}/${name} ${typeof subject === 'object' ? '' : String(subject)}`.trim());
    };
    return {
      commit: tell,
      dispatch: tell,
      refresh: async () => tell('refresh'),
      loadAll: async () => true,
      loadMoreOf: async () => true,
      rootFolder: () => folder('root'),
    };
  });
  for (const kind of ['ok', 'error', 'info', 'warn'] as const) {
    // Some toasts get an object instead of a text, and it is stored as it is; tests for those
    // compare its `message`.
    vi.spyOn(zvToast, kind).mockImplementation((text) => void told.push(text as string));
  }
  // Each test begins with the token 'first', whatever an earlier one has renewed it to.
  let token = 'first';
  registerSpace('safebox', () =>
    safeboxSpace({ get: () => token, renew: (fresh) => (token = fresh) }),
  );
});

it.each([[[file('a')]], [[file('a'), file('b')]]])(
  'leads to the bin of the team that has no room for %#',
  async (nodes) => {
    const teamRecycleBin = vi.fn<Leads['teamRecycleBin']>();
    provideLeads({ teamRecycleBin } as Partial<Leads> as Leads);
    const full = { ret: resultCodes.teamSpaceFull, msg: 'full' };
    const results = nodes.map((node) => ({
      file_id: node.getId(),
      retcode: full.ret,
      retmsg: full.msg,
    }));
    // The lack of room may come as a rejected request or as a code on each item of an answer that
    // succeeds. Both must lead to the bin, and once per batch even with two items refused.
    for (const request of [() => Promise.reject(full), async () => ({ file_list: results })]) {
      await runBatch({
        name: 'import',
        texts: { running: '', success: '', someFailed: '' },
        nodes,
        // The change that has `into` names the team whose bin is meant, here 8.
        changes: () => [{ space: driveSpace }, { space: teamSpace(8), into: 'plans' }],
        request,
      });
    }
    expect(teamRecycleBin.mock.calls).toEqual([[8], [8]]);
  },
);

it.each([
  ['disk', [folder('a')], 'info 删除文件 确定要删除这个文件夹？'],
  ['disk', [folder('a'), file('b')], 'info 删除文件 确定要删除这些文件(夹)？'],
  ['time', [file('a'), file('b')], 'info 删除照片 确定要删除这些照片？'],
  ['safebox', [file('a')], 'alert 永久删除 确定要删除这个文件？'],
  ['sharedir', [folder('a')], 'alert 移除文件 确定要移除这个文件夹？'],
  ['search', [note(), file('a')], 'info 删除文件和笔记 确定要删除这些文件和笔记吗？'],
  ['recent', [note()], 'info 删除笔记 确定要删除这个笔记吗'],
])('asks before deleting, in the words of the view %s', (mod, nodes, question) => {
  for (const type of ['info', 'alert'] as const) {
    // The question is recorded but not answered, so the removal stays pending and deletes nothing.
    // That is why it isn't awaited below.
    vi.spyOn(zvConfirm, type).mockImplementation(({ title, msg }) => {
      told.push(`${type} ${title} ${msg}`);
    });
  }
  void operator.remove(nodes, placeIn(mod));
  expect(told).toEqual([question]);
});

it('says how many it deletes, and takes no more of what is selected while it asks', async () => {
  const ask = vi.spyOn(zvConfirm, 'alert').mockReturnValue();
  const selected = [file('a'), file('b')];
  const removed = operator.remove(selected, placeIn('safebox'));
  // Adds to the caller's own array while the question is open. The batch must work on the two
  // items it was asked about.
  selected.push(file('c'));
  expect(ask.mock.lastCall?.[0].item).toBe('共2项');
  ask.mock.lastCall?.[0].ok?.();
  await removed;
  const sent = JSON.stringify(commands);
  // The quotes around the id keep a letter within some other word of the commands from counting as
  // an item.
  expect(['a', 'b', 'c'].filter((id) => sent.includes(`"${id}"`))).toEqual(['a', 'b']);
});

it('deletes the hits of a search in the safebox there, and notes as notes', async () => {
  await operator.remove([note(), file('a')], {
    ...placeIn('search'),
    searchSafebox: true,
    silent: true,
  });
  // One selection becomes two commands, since notes and files are deleted by different services.
  expect(commands).toMatchObject([
    { name: 'NoteDelete', data: { note_ids: ['note'] } },
    { name: 'SafeBoxDirFileBatchDel', data: { safe_token: 'first' } },
  ]);
  // The order of the two messages is left open, and further ones are allowed.
  expect(told).toEqual(expect.arrayContaining(['search/remove note', 'safebox without a']));
});

it('moves out of the safebox to a folder that the drive has checked and then lists', async () => {
  const options = { mod: 'safebox', method: 'moveOutSafebox' } as const;
  await operator.moveTo([file('a')], folder('to'), { ...placeIn(), ...options });
  // The drive's check of the folder goes through `sdk.disk.fetchDirPath`, so it doesn't appear
  // among these commands.
  expect(commands.map(({ name }) => name)).toEqual(['SafeBoxMoveOut']);
  expect(told).toEqual(['移动成功', 'safebox without a', 'disk with more in to']);
});

it('takes the question for a folder outside along when the safebox locks', async () => {
  vi.spyOn(driveSpace, 'listFolders').mockResolvedValue([]);
  const moving = operator.moveOutSafebox([file('a')], placeIn('safebox'));
  const dialog = () => document.querySelector('[role=dialog]');
  // The dialog may take long to appear, so the wait is up to 30 seconds.
  await vi.waitFor(() => expect(dialog()).toBeTruthy(), 30_000);
  emitter.emit('safebox:closed');
  // The move must settle by itself here: nobody answers the dialog, and without its closing this
  // would wait until the test times out.
  await moving;
  expect(dialog()).toBeNull();
  expect(commands.map(({ name }) => name)).not.toContain('SafeBoxMoveOut');
});

it('makes a folder of the safebox while its items are moved', async () => {
  const button = (name: string) =>
    [...document.querySelectorAll('button')].find((each) => each.textContent?.trim() === name)!;
  const moving = operator.move([file('a')], placeIn('safebox'));
  // The callback throws until the button exists, and `waitFor` repeats it until the click
  // succeeds.
  await vi.waitFor(() => button('新建文件夹').click(), 30_000);
  await nextTick();
  // While the new folder's name is still being typed, the move can't be confirmed.
  expect(button('确定').disabled).toBe(true);
  document.querySelector('input')!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  await vi.waitFor(() => expect(button('确定').disabled).toBe(false));
  button('确定').click();
  await moving;
  // Creating the folder isn't listed, because it goes through `sdk.disk.createSafeBoxDir` and not
  // through `relq.invoke`.
  expect(commands.map(({ name }) => name)).toEqual([
    'SafeBoxDirPathGet',
    'SafeBoxDirFileBatchMove',
  ]);
  expect(told).toEqual([
    'safebox/createDir',
    '新建文件夹成功',
    '移动成功',
    'safebox without a with more in root',
  ]);
});

it('sends no folder into itself', async () => {
  const done = vi.fn();
  // The fake path of the target is TOP, then to. The source has the key 'top', so the match has to
  // disregard case to find that the target lies inside it.
  await operator.copyTo([folder('top')], folder('to'), { ...placeIn(), done });
  expect(told).toEqual(['disk/refresh undefined', '目标文件夹是源文件夹的子文件夹']);
  // Neither `done` nor a progress display may be left behind by a batch that was refused before
  // its first request.
  expect([done.mock.calls.length, zvProgress.isProgressing()]).toEqual([0, false]);
});

it('goes on showing the slower of two batches, long after the other has ended', async () => {
  vi.useFakeTimers();
  // Real timers come back even if an expectation fails, so that later tests don't hang.
  onTestFinished(() => void vi.useRealTimers());
  const after = (time: number) => (nodes: readonly FileNode[]) =>
    new Promise<BatchAnswer>((resolve) => setTimeout(() => resolve(allDone(nodes)), time));
  vi.spyOn(driveSpace, 'remove').mockImplementation(after(100));
  vi.spyOn(driveSpace, 'copy').mockImplementation(after(5000));
  const many = Array.from({ length: 12 }, (_, index) => file(`f${index}`));
  void operator.remove(file('a'), { ...placeIn(), silent: true });
  void operator.copyTo(many, folder('to'), placeIn());
  // The removal ended after 100 ms. The copy sends its twelve items as ten and two, 5 seconds
  // each, so at 6 seconds ten are done; the rest follows at 10 seconds.
  await vi.advanceTimersByTimeAsync(6000);
  expect(progressLine()).toBe('正在复制 10/12');
  await vi.advanceTimersByTimeAsync(7000);
  expect([told.includes('复制成功'), progressLine()]).toEqual([true, undefined]);
});

it.each([
  ['move', '文件移动失败:不存在'],
  ['copy', '文件复制失败:不存在'],
] as const)('does not say that it did %s what is gone, and lists anew', async (name, text) => {
  // The request itself succeeds, and the failure is in the code of the single item. That must
  // still count as a failure and not bring the success message.
  const gone = [{ file_id: 'a', retcode: resultCodes.fileGone, retmsg: '不存在' }];
  vi.spyOn(driveSpace, name).mockResolvedValue({ file_list: gone });
  await operator[`${name}To`]([file('a')], folder('to'), placeIn());
  expect(told[0]).toBe(text);
  expect(told).toContain('disk/refresh undefined');
});

it.each([
  [
    'disk',
    ['部分文件删除失败:已移走（“moved”）', 'disk/refresh undefined', 'disk without there'],
    1,
  ],
  ['audio', ['删除成功', 'disk without there,moved'], 2],
])(
  'in the view %s means what lies in a folder, or the items wherever they lie',
  async (mod, outcome, requests) => {
    const removal = vi.spyOn(driveSpace, 'remove').mockImplementation(async (step) => ({
      file_list: step.map((node) => {
        // The item is refused as long as the request names its parent folder. In the audio view a
        // second request leaves the parent out and succeeds; in the drive's view the first refusal
        // stands, because there the item was meant in that folder.
        const isRefused = node.getId() === 'moved' && node.getPdirKey() !== '';
        return isRefused
          ? { file_id: 'moved', retcode: resultCodes.movedAway, retmsg: '已移走' }
          : { file_id: node.getId() };
      }),
    }));
    const spoken = vi.spyOn(zvToast, 'error');
    // This error comes as an object, so its message is taken out to be compared as text.
    spoken.mockImplementation((text) => void told.push((text as { message: string }).message));
    await operator.remove([file('there'), file('moved')], { ...placeIn(mod), silent: true });
    expect(told).toEqual(outcome);
    expect(removal).toHaveBeenCalledTimes(requests);
  },
);

it('says how much is done when a request of many fails, and tells a quit, too', async () => {
  const spoken = vi.spyOn(zvToast, 'error');
  let isAllDone: unknown;
  vi.spyOn(driveSpace, 'copy')
    .mockImplementationOnce(async (step) => {
      await nextTick();
      // Asks in the middle of the first request, as a quit would. The promise is kept and read at
      // the end, when the second request has failed and it must resolve to false.
      isAllDone = batchesUnderWay.save();
      return allDone(step);
    })
    .mockRejectedValue({ ret: 1, msg: '网络错误' });
  const many = Array.from({ length: 25 }, (_, index) => file(`f${index}`));
  await operator.copyTo(many, folder('to'), placeIn());
  // Of 25 items the first request takes 10. The second fails, which leaves 15 undone.
  expect(spoken.mock.calls).toMatchObject([
    [{ message: '部分文件复制失败:网络错误（已完成10项，其余15项未完成）' }],
  ]);
  expect(await isAllDone).toBe(false);
});

it.each([
  ['ok', 25, '复制成功'],
  ['cancel', 10, expect.objectContaining({ message: expect.stringContaining('其余15项未完成') })],
] as const)(
  'copies nothing twice after an outage: "%s" brings %i items',
  async (answer, count, text) => {
    const asked = vi
      .spyOn(zvConfirm, 'info')
      .mockImplementation((question) => void question[answer]!());
    // The ids that really arrived. The failing request throws before it adds any, so an item sent
    // twice with success would show up twice.
    const copied: string[] = [];
    let requests = 0;
    vi.spyOn(driveSpace, 'copy').mockImplementation(async (step) => {
      requests += 1;
      if (requests === 2) throw { ret: -101, msg: '网络连接失败' };
      copied.push(...step.map((node) => node.getId()));
      return allDone(step);
    });
    const many = Array.from({ length: 25 }, (_, index) => file(`f${index}`));
    for (const node of many) node.setSelected(true);
    await operator.copyTo(many, folder('to'), placeIn());
    // After "ok" the batch runs to its end and the selection stays whole. After "cancel" the ten
    // copied items are deselected, so that trying again takes just the other fifteen.
    const isForSecondTry = (node: FileNode) => answer === 'ok' || !copied.includes(node.getId());
    expect(many.filter((node) => node.isSelected())).toEqual(many.filter(isForSecondTry));
    expect(asked.mock.lastCall![0].msg).toBe('已完成10项，其余15项未完成');
    expect(copied).toEqual(many.slice(0, count).map((node) => node.getId()));
    // The expected value may be a matcher, as after "cancel" the toast is an object.
    expect(told[0]).toEqual(text);
  },
);

it('lists anew, and so leads out, when the group is gone in the middle', async () => {
  vi.spyOn(driveSpace, 'copy').mockRejectedValue({ ret: resultCodes.notInGroup, msg: '已解散' });
  await operator.copyTo([file('a')], folder('to'), placeIn());
  // The reason is told before the refresh; whatever follows these two is left open.
  expect(told.slice(0, 2)).toEqual(['已解散', 'disk/refresh undefined']);
});

it.each(['share', 'inbox', 'pdfTransfer'] as const)(
  'has the view list anew when %s finds its item gone',
  async (name) => {
    storage.set('isNewUser', 'no');
    refusal = { ret: resultCodes.fileGone, msg: '不存在' };
    await operator[name]([file('a.pdf')], placeIn());
    // The whole list is compared, so the message must come once, and the refresh after it.
    expect(told).toEqual(['不存在', 'disk/refresh undefined']);
  },
);

it('deletes what was cut once it is saved outside, unless the cloud refuses or holds newer content', async () => {
  const [kept, gone, edited] = [file('kept'), file('gone'), file('edited')];
  const [emptied, grown] = [folder('emptied'), folder('grown')];
  // What was saved of a folder, as counts and bytes. It equals the totals that the fake cloud
  // gives below.
  const content = folderContent({ files: 2, folders: 1, bytes: 30 });
  // The cloud's present state: each file has the hash 'old' and each folder holds 2 files, 1
  // folder and 30 bytes. A cut item may be deleted only if what was saved matches this.
  inCloud = {
    file_list: [kept, gone, edited].map((each) => ({ file_id: each.getId(), file_sha: 'old' })),
    total_file_count: 2,
    total_dir_count: 1,
    total_file_size: 30,
  };
  const emit = vi.spyOn(emitter, 'emit');
  // The first removal is refused once, for `kept`; later ones succeed and answer files and folders
  // in separate lists.
  const removal = vi
    .spyOn(driveSpace, 'remove')
    .mockRejectedValueOnce({ ret: 1, msg: '网络错误' })
    .mockImplementation(async (step) => ({
      file_list: step.filter((each) => !each.isDir()).map((each) => ({ file_id: each.getId() })),
      dir_list: step.filter((each) => each.isDir()).map((each) => ({ dir_key: each.getId() })),
    }));
  operator.cut([kept, gone, edited, emptied, grown], placeIn());
  clipboard[0]!.pasted(clipboard[0]!.id, '/local');
  // The download is asked for by an event whose last argument holds the wishes, with the callback
  // that reports each saved item.
  const wishes = (emit.mock.lastCall as unknown[]).at(-1) as DownloadWishes;
  expect(wishes).toMatchObject({ savePath: '/local', shortcut: true });
  wishes.finished!(kept, 'old');
  // Waits for the refusal before more items are reported. Otherwise they could join the same
  // request and be refused along with `kept`.
  await vi.waitFor(() => expect(told).toContain('网络错误'), LONG);
  wishes.finished!(gone, 'old');
  // Saved with the hash 'older' while the cloud has 'old', so the cloud's copy is to stay. `grown`
  // is likewise kept: 1 file and 20 bytes were saved, and the cloud has 2 files and 30 bytes.
  wishes.finished!(edited, 'older');
  wishes.finished!(emptied, content);
  wishes.finished!(grown, folderContent({ files: 1, folders: 1, bytes: 20 }));
  const removed = () => told.filter((line) => String(line).startsWith('disk without e'));
  await vi.waitFor(() => expect(removed()).toEqual(['disk without emptied,gone']), LONG);
  // There are two requests in all: `kept` isn't tried again, and the two items that match go
  // together, the folder first.
  expect(removal.mock.calls).toEqual([[[kept]], [[emptied, gone]]]);
  expect(told).toContainEqual(
    expect.objectContaining({ message: expect.stringContaining('已保留在云端') }),
  );
});

it('pastes neither into the items’ own folder nor what three later copies have displaced', async () => {
  operator.copy(file('a'), placeIn());
  // The item's parent is 'from', so the comparison with 'FROM' disregards case.
  expect(await pasteAvaliable(folder('FROM'))).toBe(false);
  expect(await pasteAvaliable(folder('to'))).toBe(true);
  // The fake clipboard goes on naming the first offer, as if the system still held it. After three
  // more copies its items are no longer remembered, so pasting must be refused.
  for (const id of ['b', 'c', 'd']) operator.copy(file(id), placeIn());
  expect(await pasteAvaliable(folder('to'))).toBe(false);
});

it('says why nothing arrives outside while the items are yet to be listed', () => {
  reserveClipboard();
  // The place on the clipboard is taken before any items are given to it, so a paste at this
  // moment has nothing to deliver and must say so.
  clipboard[0]!.pasted(clipboard[0]!.id, '/local');
  expect(told).toEqual(['项目尚未全部列出，未能粘贴']);
});
