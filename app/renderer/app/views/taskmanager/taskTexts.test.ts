// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import type { ListedTask } from '@features/transfers';
import { resultCodes } from '@protocol/resultCodes';
import { provideLeads, zvToast, type Leads } from '@shared/ui';
import { OfflineTaskQueue } from '@transfer/offline';
import { FILE_GRAPH, FolderTask, zvTask, zvTaskQueue, type TaskState } from '@transfer/tasks';
import { headerTexts } from './headerTexts';
import { leadOfTask } from './leadOfTask';
import { statusText } from './taskTexts';

/** A file whose preparation asks the service. */
class File extends zvTask {
  /**
   * `ask` runs each time the file enters its preparation, so a retry asks again and may get
   * another answer.
   */
  constructor(private readonly ask: () => Promise<unknown>) {
    super(FILE_GRAPH, { name: 'a', size: 10, type: 'file', bizType: 'upload' });
  }

  protected enterState(state: TaskState) {
    // There is nothing to transfer: the outcome of a file depends on its preparation alone.
    if (state === 'process') this.resolve();
    if (state !== 'readying') return;
    this.outlast_(this.ask, () => true).then(
      () => this.resolve(),
      (error) => this.fail_(error),
    );
  }
}

class Folder extends FolderTask {
  /**
   * Gives the children when the folder is prepared. If it rejects, the folder itself has failed,
   * as one that can't be read.
   */
  constructor(readonly prepare_: () => Promise<zvTask[]>) {
    super({ name: 'folder', bizType: 'upload' });
  }

  protected handleDone_(): void {}
}

const done = () => Promise.resolve();
const gone = () => Promise.reject({ ret: 5, msg: '无法打开文件' });
/**
 * The files are 10 bytes each, which the sums below build on.
 */
const files = (count: number, ask: () => Promise<unknown>) =>
  Array.from({ length: count }, () => new File(ask));
const folder = (...children: zvTask[]) => new Folder(() => Promise.resolve(children));
const textOf = (task: zvTask) => statusText(task as unknown as ListedTask);

/**
 * Gives the task a queue of its own and enough fake time to come to an end. Fake timers must be in
 * place before.
 */
async function run(task: zvTask): Promise<void> {
  new zvTaskQueue().addTask(task);
  await vi.advanceTimersByTimeAsync(5000);
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => vi.useRealTimers());

// The children come from functions, so that they are made inside the test, under its fake timers.
// In the first case 40 files and 3 from two folders down make 43, and the folders around them
// aren't counted. In the second the unreadable folder counts as a folder beside the 2 files.
it.each([
  [
    'files however deep',
    () => [folder(...files(40, gone)), folder(folder(...files(3, gone)))],
    '43个文件 上传失败：无法打开文件',
  ],
  [
    'a folder that could not be read',
    () => [new Folder(gone), ...files(2, gone)],
    '2个文件、1个文件夹 上传失败：无法打开文件',
  ],
  ['nothing', () => files(3, done), '上传到 '],
])('counts %s among what has failed', async (_case, children, text) => {
  const top = folder(...children());
  await run(top);
  expect(textOf(top)).toBe(text);
});

it('says what is refused in a folder, and leads on, while the rest is still under way', async () => {
  startTestWindow();
  provideLeads({ recycleBin: () => ({ name: '清理回收站', go() {} }) } as Partial<Leads> as Leads);
  const full = () => Promise.reject({ ret: resultCodes.noSpaceLeft, msg: '空间不足' });
  // The file that never gets an answer keeps both folders under way. `0/1` counts the one direct
  // child of the top, while the 2 refused files are found a level deeper.
  const top = folder(folder(...files(2, full), new File(() => new Promise(() => {}))));
  await run(top);
  expect(textOf(top)).toBe('上传中 0/1 · 2个文件 上传失败：空间不足');
  expect(leadOfTask(top as unknown as ListedTask)?.name).toBe('清理回收站');
});

// Both files together need 20 bytes. With 19 the bin is the way out, with 20 a retry, unless the
// manager still notes that space has run out.
it.each([
  ['the bin of a drive that takes but one of them', 19, false, '清理回收站'],
  ['their next try once there is room for both', 20, false, '重试'],
  ['the bin where the latest try was refused all the same', 20, true, '清理回收站'],
])('leads from two files of 10 bytes to %s', async (_where, total_space, spaceNotEnough, name) => {
  startTestWindow();
  provideLeads({ recycleBin: () => ({ name: '清理回收站', go() {} }) } as Partial<Leads> as Leads);
  store.registerModule('manager', { state: { spaceNotEnough } } as never);
  // The store is shared by the tests of this file, so the module has to go before another
  // registers the same name.
  onTestFinished(() => store.unregisterModule('manager'));
  const full = { ret: resultCodes.noSpaceLeft, msg: '' };
  // Two refusals, one for each file, then success: the first round fails and a retry gets through.
  const answer = vi.fn(done).mockRejectedValueOnce(full).mockRejectedValueOnce(full);
  const top = folder(folder(...files(1, answer)), ...files(1, answer));
  await run(top);
  // No space is used, so the total is what is free.
  store.commit('userInfo/updateSpaceFlowInfo', { space_info: { used_space: 0, total_space } });
  const lead = leadOfTask(top as unknown as ListedTask)!;
  expect(lead.name).toBe(name);
  lead.go();
  await vi.advanceTimersByTimeAsync(5000);
  // The lead to the bin does nothing here, so the folder gets done just where the lead was a
  // retry.
  expect(top.isDone()).toBe(name === '重试');
});

function headerOf(state: 'spaceNotEnough' | 'uploading', uploadTaskQueue: zvTaskQueue) {
  const others = {
    wishQueue: null,
    downloadTaskQueue: null,
    offlineTaskQueue: new OfflineTaskQueue(),
  };
  // In the personal mode the notice about space names an amount, which a team's wouldn't.
  const root = { control: { diskMode: 'person' } } as never;
  return headerTexts(state, { ...others, uploadTaskQueue } as never, root);
}

it('counts as under way neither what is paused nor what has failed', async () => {
  const uploadTaskQueue = new zvTaskQueue();
  const tasks = files(5, () => new Promise(() => {}));
  for (const task of tasks) uploadTaskQueue.addTask(task);
  // Lets the files begin before one is paused and one rejected.
  await vi.advanceTimersByTimeAsync(1000);
  tasks[0]!.pause();
  tasks[1]!.reject();
  await vi.advanceTimersByTimeAsync(1000);
  // Of 5 files one is paused and one has failed, which leaves 3. Their preparation never ends, so
  // 0 of them are being processed.
  expect(headerOf('uploading', uploadTaskQueue).info).toBe('0/3 项任务进行中');
});

it('says how much space those files need that have not arrived', async () => {
  const full = () => Promise.reject({ ret: resultCodes.noSpaceLeft, msg: '' });
  const uploadTaskQueue = new zvTaskQueue();
  // Nine files arrive and three are refused, all in one inner folder or beside it: 3 times 10
  // bytes are still to come, so neither folder may count as a whole.
  uploadTaskQueue.addTask(folder(...files(7, done), folder(...files(2, done), ...files(3, full))));
  await vi.advanceTimersByTimeAsync(5000);
  expect(headerOf('spaceNotEnough', uploadTaskQueue).info).toBe('完成本次任务还需30 B空间');
});

// The same refusal reads differently by category: a file of the disk has been moved into the
// safebox, one of the safebox is behind its lock.
it.each([
  ['disk', '已移入保险箱'],
  ['safebox', '保险箱已锁定'],
])('says where the safebox refuses a file of the %s: %s', async (category, text) => {
  const locked = () => Promise.reject({ ret: resultCodes.safeTokenEnded, msg: '保险箱已锁定' });
  const task = Object.assign(files(1, locked)[0]!, { getCategory: () => category });
  await run(task);
  expect(textOf(task)).toBe(`上传错误 [25707]${text}`);
});

// `loginTimeout` true means that the safebox has to be opened first. With false it is open
// already, and the failed upload just needs another try.
it.each([
  [true, '打开保险箱'],
  [false, '重试'],
])(
  'leads from a refused upload into the safebox, locked: %s, to "%s"',
  async (loginTimeout, name) => {
    startTestWindow();
    provideLeads({ safebox: () => ({ name: '打开保险箱', go() {} }) } as Partial<Leads> as Leads);
    store.registerModule('safebox', { state: { loginTimeout } } as never);
    onTestFinished(() => store.unregisterModule('safebox'));
    const locked = () => Promise.reject({ ret: resultCodes.safeTokenEnded, msg: '' });
    const task = Object.assign(files(1, locked)[0]!, { getCategory: () => 'safebox' });
    await run(task);
    expect(leadOfTask(task as unknown as ListedTask)!.name).toBe(name);
  },
);

it('says why a link opens no more whose password was changed', async () => {
  const msg = '分享链接不存在或已被取消';
  startTestWindow({ 'relq.invoke': () => Promise.reject({ ret: resultCodes.shareGone, msg }) });
  const say = vi.spyOn(zvToast, 'error').mockReturnValue(undefined);
  // The message is empty here, so the text in the toast can come from nowhere but the answer about
  // the link.
  const refused = () => Promise.reject({ ret: resultCodes.wrongSharePassword, msg: '' });
  const task = Object.assign(files(1, refused)[0]!, { getLink: () => ({ share_key: 'link' }) });
  await run(task);
  leadOfTask(task as unknown as ListedTask)!.go();
  // The lead doesn't hand back its promise, so the test has to wait for the toast.
  await vi.waitFor(() => expect(say).toHaveBeenCalledWith(msg));
});

it('goes on with just what a link has refused once its new password is given', async () => {
  const pwd = 'n3wpwd';
  startTestWindow({ 'relq.invoke': async () => ({ share_key: 'link', pwd }) });
  const tasks = ['link', 'link', 'another'].map((share_key) => {
    const link = { share_key, pwd: '' };
    // The file looks at its own link object on each try, so it succeeds once the new password has
    // been written into that very object.
    const ask = () =>
      link.pwd === pwd ? done() : Promise.reject({ ret: resultCodes.wrongSharePassword });
    return Object.assign(new File(ask), { getLink: () => link });
  });
  // This file fails for a reason of its own, and a new password must not make it try again.
  const askForOther = vi.fn(gone);
  const { getLink } = tasks[1]!;
  // The folder shares the link of its first child, because the lead looks for the link on the
  // listed task, not on those inside.
  const mixed = Object.assign(folder(tasks[1]!, new File(askForOther)), { getLink });
  const listed = [tasks[0]!, mixed, tasks[2]!];
  // The lead searches the manager's list for other tasks of the same link, so the stub has to
  // offer them.
  const taskRootNode = { getAllTasks: () => listed };
  store.registerModule('manager', { state: { taskRootNode } } as never);
  for (const task of listed) await run(task);
  leadOfTask(tasks[0] as unknown as ListedTask)!.go();
  await vi.advanceTimersByTimeAsync(5000);
  // The first file and the one inside the folder go on. The third belongs to another link and
  // stays failed.
  expect(tasks.map((task) => task.isDone())).toEqual([true, true, false]);
  expect(askForOther).toHaveBeenCalledOnce();
});

it('says of a finished folder that something was taken out of it, however deep', async () => {
  const [lost] = files(1, gone);
  const inner = folder(lost!, ...files(2, done));
  const top = folder(inner);
  await run(top);
  // Without the failed file nothing holds the two folders back any more, and they finish.
  inner.removeSubTask(lost!);
  await vi.advanceTimersByTimeAsync(5000);
  // The loss happened one folder down, yet the text of the top still tells of it.
  expect(textOf(top)).toBe('部分文件未上传，其余上传到 ');
});

it('says that the service is away, and goes on when it is back', async () => {
  const outage = { ret: -101, msg: '' };
  // Two outages in a row, then an answer: the file has to be tried a third time.
  const ask = vi.fn(done).mockRejectedValueOnce(outage).mockRejectedValueOnce(outage);
  const top = folder(new File(ask));
  const uploadTaskQueue = new zvTaskQueue();
  uploadTaskQueue.addTask(top);
  // Short enough that the retries aren't through yet, so the outage is still what there is to
  // tell.
  await vi.advanceTimersByTimeAsync(700);
  const { title } = headerOf('uploading', uploadTaskQueue);
  const texts = [title, ...[top, ...top.getSubTasks()].map(textOf)];
  // Header, folder and file all say the same.
  expect(texts).toEqual(Array(3).fill('网络连接失败，正在重试'));
  // Nobody asks for a retry here: time alone brings the file to its end.
  await vi.advanceTimersByTimeAsync(5000);
  expect(textOf(top)).toBe('上传到 ');
});
