import { store } from '@core/store';
import type { UnsavedWork } from '@core/unsavedWork';
import type { FileNode } from '@shared/model/fileNode';
import { openDialog, zvToast } from '@shared/ui';
import { showWhile } from '@shared/ui/progress';
import { taskRecorder } from '@transfer/records';
import { readItems, sortPaths, UploadWish, zvUploader, type WishOptions } from '@transfer/upload';
import { addBatchTasks } from './batchStatistics';
import { newDriveRoot } from './destinations';
import { itemsText } from './itemsText';
import { submit } from './submit';
import ZvUploadBox from './ZvUploadBox.vue';

/** From now on it is listed, and nothing but the user ends it before it is tasks of its own. */
export function addWish(options: WishOptions): UploadWish {
  const wish = new UploadWish(options);
  store.commitIfLoaded('manager/addTasks', [wish]);
  zvUploader.wishQueue.addTask(wish);
  return wish;
}

/** Turns a wish into tasks. The user hears that it begins once it would outlive the client. */
export async function carryOut(wish: UploadWish): Promise<void> {
  const { destDir, nodes, isAnnounced, isWhole, finished, uploadContext } = wish.options;
  // Another try reads them anew.
  wish.options.nodes = undefined;
  const begun = pathsBegun(wish);
  const wanted = await wish.findPaths();
  const paths = isAskedBefore(wish) ? [] : wanted.filter((path) => path && !begun.has(path));
  const { missing, ...sorted } = await sortPaths(paths);
  const known = [...sorted.folders, ...sorted.files];
  if (missing[0]) {
    zvToast.error(`${itemsText(missing[0], missing.length)} 已不在原处，未上传`);
    // Their disk may come back. The list shows the name beside it.
    if (!known[0]) throw { ret: 0, msg: '已不在原处，恢复后可重试' };
  }
  if (known[0]) {
    wish.setName(itemsText(known[0], known.length));
    await taskRecorder.recordNow(wish);
    if (isAnnounced && !wish.isStop()) zvToast.info(`开始上传 ${wish.getName()}`);
    const apart: string[] = [];
    const reading = nodes ?? readItems(sorted, isWhole, (path) => apart.push(path));
    // After a dialog, or before the question where to put it, the user waits.
    const isAwaited = nodes || !destDir;
    const items = await (isAwaited ? showWhile(reading, '正在分析文件夹') : reading);
    const folder = items.length > 0 ? (destDir ?? (await chooseFolder(wish))) : undefined;
    if (folder && !destDir) {
      // Nobody is asked twice, whatever ends the page now.
      wish.options.destDir = folder;
      await taskRecorder.recordNow(wish);
    }
    if (folder && (await wish.mayGoOn())) {
      const tasks = await submit(folder, items, uploadContext, {
        finished,
        mayGoOn: () => wish.mayGoOn(),
        cancelled: wish.cancelled,
        wish: wish.uniqueId_,
      });
      if (!destDir) addBatchTasks(tasks);
      const isStopped = tasks.length === 0 && items.some(({ _choice }) => _choice !== 'skip');
      // Each has a row of its own, which says why it can't be read.
      for (const path of isStopped ? [] : apart) {
        const own = { name: itemsText(path, 1), paths: [path], destDir: folder };
        addWish({ ...wish.options, ...own, isAnnounced: false, restored: undefined });
      }
    }
  }
  store.dispatchIfLoaded('manager/endWish', wish);
}

/** The user is asked once where the same is to go, also when an earlier run had asked. */
function isAskedBefore(wish: UploadWish): boolean {
  const wishes = zvUploader.wishQueue.getAliveTasks() as UploadWish[];
  const same = JSON.stringify(wish.paths);
  const asks = ({ options, paths }: UploadWish) =>
    !options.destDir && JSON.stringify(paths) === same;
  // One that was paused just now is not alive.
  const first = wishes.find(asks) ?? wish;
  return !wish.options.destDir && first.uniqueId_ !== wish.uniqueId_;
}

/** As long as nobody knows where the items lie, they would be lost with the page. */
export const unreadWishes: UnsavedWork = {
  isThere: () => store.state.manager!.revision >= 0 && unread().length > 0,
  save: () =>
    Promise.all(
      unread().map(async (wish) => {
        await wish.findPaths();
        await taskRecorder.recordNow(wish);
      }),
    ),
};

function unread(): UploadWish[] {
  const wishes = zvUploader.wishQueue.getAliveAndPauseTasks() as UploadWish[];
  return wishes.filter((wish) => !wish.paths && !wish.isLost);
}

/** An earlier run may have ended before it had recorded all tasks of the wish. */
function pathsBegun({ uniqueId_ }: UploadWish): Set<string | undefined> {
  const { taskRootNode, safeboxTaskNode } = store.state.manager!;
  const tasks = [...taskRootNode.getAllTasks(), ...(safeboxTaskNode?.getSubTasks() ?? [])];
  const own = tasks.filter(
    (task) => 'getExtraInfo' in task && task.getExtraInfo()?.wish === uniqueId_,
  );
  return new Set(own.map((task) => (task as UploadWish).getFileNode().getRawPath()));
}

function chooseFolder(wish: UploadWish): Promise<FileNode | undefined> {
  const { answer, close } = openDialog(ZvUploadBox, (finish: (folder?: FileNode) => void) => ({
    name: wish.getName(),
    rootNode: newDriveRoot(),
    onSubmit: finish,
    onClose: finish,
    onCreateDir: (dirInfo, pdirKey) => store.view('disk').commit('createDir', { dirInfo, pdirKey }),
  }));
  wish.cancelled.addEventListener('abort', close);
  return answer;
}
