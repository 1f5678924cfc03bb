/*
 * Turns items into download tasks and puts them on the manager's list. A known target folder leads
 * straight to submission; otherwise the user is asked for a folder, then about items already
 * queued for it, and last about creating it if it is missing. Giving up at one of these steps ends
 * the download without an error. Links to shares use a separate submission that carries the
 * share's key and password.
 */
import { store } from '@core/store';
import { registerManager } from '@features/transfers';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';
import {
  inSameEvent,
  openDialog,
  showNativeNotice,
  tellFailure,
  zvLimit,
  zvToast,
} from '@shared/ui';
import {
  zvDownload,
  type DownloadTask,
  type Finished,
  type ShareProtocolInfo,
} from '@transfer/download';
import { closeWithSpace } from '../closeWithSpace';
import { callerSpace, type Nodes, type OperatorOptions } from '../operatorOptions';
import DownloadToDialog from './DownloadToDialog.vue';

export interface DownloadWishes extends OperatorOptions, Partial<ShareProtocolInfo> {
  /** Dropped on, or pasted into, the local folder `savePath`: nothing is asked. */
  dnd?: boolean;
  shortcut?: boolean;
  savePath?: string;
  finished?: Finished;
}

/** Brings items to a local folder, which the user chooses unless the caller knows it. */
export function download(items: Nodes, wishes: DownloadWishes): void {
  const nodes = 'length' in items ? [...items] : [items];
  if (nodes.length === 0) return;
  const space = callerSpace(wishes, nodes[0]);
  const shareDir = space.downloadContext;
  const { savePath, finished, protocol, share_key, file_owner, pwd } = wishes;
  // Without a savePath these two flags have no effect, and the user is asked as usual.
  if ((wishes.dnd || wishes.shortcut) && savePath) {
    return list(zvDownload.submitDownload(savePath, nodes, shareDir, finished));
  }
  askAndSubmit(nodes, space, (folder, wanted) =>
    protocol && share_key
      ? zvDownload.submitProtocolDownload(folder, wanted, { protocol, share_key, file_owner, pwd })
      : zvDownload.submitDownload(folder, wanted, shareDir),
  ).catch(tellFailure);
}

async function askAndSubmit(
  nodes: FileNode[],
  space: Space,
  submit: (folder: string, wanted: FileNode[]) => DownloadTask[],
): Promise<void> {
  const folder = await chooseFolder(nodes, space);
  if (!folder) return;
  const wanted = await checkRepeatDownloadTask(nodes, folder, space);
  const isOffered = folder === bridge().env.downloadPath;
  // The checks run from cheap to intrusive: an empty choice stops first, the environment's
  // download path passes unchecked, and only another path that is no folder leads to the question.
  if (!wanted[0] || !(isOffered || (await isFolder(folder)) || (await confirmNewFolder()))) return;
  zvToast.info(`开始下载${describe(wanted[0].getName(), wanted.length)}`);
  list(submit(folder, wanted));
}

function list(tasks: DownloadTask[]): void {
  // Comes before the commit that hands the tasks to the manager; keep this order.
  registerManager();
  store.commit('manager/addTasks', tasks);
}

async function chooseFolder(fileNodes: FileNode[], space: Space): Promise<string | undefined> {
  const { preferences } = bridge();
  const [isSkipped, defaultPath] = await inSameEvent(
    Promise.all([preferences.getSkipDownloadPathSelection(), preferences.getDefaultDownloadPath()]),
  );
  // Both are needed: a skip setting without a stored path still opens the dialog.
  if (isSkipped && defaultPath) return defaultPath;
  const dialog = openDialog<typeof DownloadToDialog, { path: string; setDefault: boolean }>(
    DownloadToDialog,
    (finish) => ({ fileNodes, defaultPath, onSubmit: finish, onClose: () => finish() }),
  );
  closeWithSpace(space, dialog);
  const choice = await dialog.answer;
  // Saves the path and the skip setting together, so later downloads go there without this dialog.
  // Neither write is awaited.
  if (choice?.setDefault) {
    void preferences.setDefaultDownloadPath(choice.path);
    void preferences.setSkipDownloadPathSelection(true);
  }
  return choice?.path;
}

/** The items that the user still wants, knowing which are on their way to that folder already. */
async function checkRepeatDownloadTask(
  nodes: FileNode[],
  folder: string,
  space: Space,
): Promise<FileNode[]> {
  // Id and name together, so an item renamed since it was queued does not count as repeated.
  const keyOf = (node: FileNode) => `${node.getId()}/${node.getName()}`;
  // Paths are compared as plain strings, and tasks for other folders are ignored.
  const queued = new Set(
    (zvDownload.taskQueue.getAliveAndPauseTasks() as DownloadTask[])
      .filter((task) => task.getSavePath() === folder)
      .map((task) => keyOf(task.getFileNode())),
  );
  const repeated = nodes.filter((node) => queued.has(keyOf(node)));
  if (!repeated[0]) return nodes;
  // With three items of which one is queued, downloading again gives 3 and skipping gives 2. The
  // action without a text gives an empty list, which ends askAndSubmit.
  return (await showNativeNotice(
    '下载重复文件',
    `${describe(zvLimit(repeated[0].getName(), 20), repeated.length)}已在下载列表`,
    '是否还需要下载此文件？',
    { text: '重新下载', action: () => nodes },
    { text: '跳过', action: () => nodes.filter((node) => !queued.has(keyOf(node))) },
    { action: () => [] },
    (dialog) => closeWithSpace(space, dialog),
  )) as FileNode[];
}

async function isFolder(path: string): Promise<boolean> {
  const [kind] = await bridge().fs.pathKinds([path]);
  return kind === 'folder';
}

function confirmNewFolder(): Promise<unknown> {
  return showNativeNotice('下载', '目标路径不存在，将自动创建目录', '确定要这么做吗？', {
    action: () => true,
  });
}

/**
 * One item gives 文件“a.txt”; three give “a.txt”等3个文件(夹), named after the first.
 */
function describe(name: string, count: number): string {
  return count === 1 ? `文件“${name}”` : `“${name}”等${count}个文件(夹)`;
}
