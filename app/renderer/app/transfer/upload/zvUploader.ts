import { sha1 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import type { FileItem } from '@protocol';
import { resultCodes, resultText } from '@protocol/resultCodes';
import { FileNode } from '@shared/model/fileNode';
import { driveOf } from '@shared/requests/diskServices';
import { spaceOf } from '@shared/spaces';
import { zvToast } from '@shared/ui';
import { zvTaskQueue, type ExtraInfo, type zvTask } from '../tasks';
import { BelongTask, type BelongInfo } from './belongTask';
import { ConflictCheck } from './conflicts/conflictCheck';
import { popConflictTip } from './conflicts/popConflictTip';
import type { LocalFileNode, UploadCategory } from './localFileNode';
import { nativeOpenUpload, selectFile, selectFolder } from './localSelection';
import { buildTasks, type UploadTask } from './treeTask';
import { uploadEngine } from './uploadEngine';
import {
  uploadRegistry,
  type Finished,
  type SelectionHooks,
  type UploadProcessor,
} from './uploadRegistry';

const FILE_MAX_COUNT = 100_000;
const TOO_MANY = '当前任务过多，请减少任务队列后重试';

export interface SubmitOptions {
  /** The tasks come back as one group, and stay out of the uploader's queue. */
  belongInfo?: BelongInfo;
  bIgnoreConflictCheck?: boolean;
  /** Only without the check: every file replaces the one of its name. */
  file_exist_option?: boolean;
  finished?: Finished;
  /** Asked once the names are compared and there are tasks, which may take long. */
  mayGoOn?: () => Promise<boolean>;
  /** Until then, names are compared though the service is away, and the user is asked about them. */
  cancelled?: AbortSignal;
  /** What the tasks need to know of their space. */
  extraInfo?: ExtraInfo;
}

const taskQueue = new zvTaskQueue({ pendingCount: 4, runningCount: 2 });
/** None waits for another: what was given is read at once. */
const wishQueue = new zvTaskQueue({ pendingCount: Infinity, runningCount: 0 });

/** The one object through which the window starts uploads. */
export const zvUploader = {
  taskQueue,
  wishQueue,
  config: (hooks: SelectionHooks): void => uploadRegistry.setConfig(hooks),
  addProcessor: (name: UploadCategory, processor: UploadProcessor): void =>
    uploadRegistry.addProcessor(name, processor),
  ready: uploadRegistry.ready,
  uploadFile: selectFile,
  uploadFolder: selectFolder,
  nativeOpenUpload,
  submitUpload,
  addTask(added: zvTask | zvTask[]): void {
    const tasks = Array.isArray(added) ? added : [added];
    if (tasks.length > 0) taskQueue.addTasks(tasks);
  },
};

/** Rejects, with nothing queued, when there would be too many tasks. None when the user stops it. */
async function submitUpload(
  destDir: FileNode,
  fileNodes: readonly LocalFileNode[],
  given: SubmitOptions = {},
): Promise<UploadTask[] | BelongTask> {
  const { belongInfo, bIgnoreConflictCheck, file_exist_option, finished, extraInfo } = given;
  const count = fileNodes.reduce((sum, node) => sum + 1 + node.__total_tasks, 0);
  if (count + taskQueue.getTotalSubTaskCnt() > FILE_MAX_COUNT) {
    zvToast.error({ message: TOO_MANY, duration: 10_000 });
    console.error('##task count is out###');
    throw Object.assign(new Error('task count is out'), { ret: 0, msg: TOO_MANY });
  }
  if (!bIgnoreConflictCheck && !(await settleConflicts(destDir, fileNodes, given))) return [];
  if (file_exist_option) for (const node of fileNodes) node._choice = 'replace';
  const { wish = crypto.randomUUID() } = extraInfo ?? {};
  const tasks = await buildTasks(uploadEngine, fileNodes, {
    destDir,
    finished,
    extraInfo: (node) => ({ ...extraInfo, upload_id: uploadId(node, wish) }),
  });
  if (given.mayGoOn && !(await given.mayGoOn())) return [];
  if (!belongInfo) {
    zvUploader.addTask(tasks);
    return tasks;
  }
  const group = new BelongTask({ belongInfo });
  group.addSubTasks(tasks);
  return group;
}

/** A wish that is carried out again after a crash makes the same uploads. */
function uploadId(node: LocalFileNode, wish: string): string {
  return bytesToHex(sha1(utf8ToBytes(`${wish} ${node.getRawPath()}`)));
}

async function settleConflicts(
  destDir: FileNode,
  nodes: readonly LocalFileNode[],
  { belongInfo, extraInfo, cancelled }: SubmitOptions,
) {
  const list = async (dirKey: string) => {
    const { dir_list, file_list = [] } = await (spaceOf(belongInfo?.name).listAll?.(dirKey) ??
      driveOf(extraInfo?.team_uin).disk().fetchDirFileListAll(dirKey));
    return { dir_list, file_list: file_list.map(withoutOwnName) };
  };
  const look = async (files: FileItem[]) => {
    const known = files.map((file) => new FileNode(file));
    const { file_list = [] } = await driveOf(extraInfo?.team_uin).fetchFileInfo(known);
    return file_list.map(withoutOwnName);
  };
  const locked = new AbortController();
  const { safeTokenEnded: ret } = resultCodes;
  const lock = () => locked.abort({ ret, msg: resultText(ret) });
  if (belongInfo) emitter.on('safebox:closed', lock);
  const check = new ConflictCheck(destDir, nodes, {
    list,
    // Of one's own files their listing tells all.
    look: extraInfo?.team_uin || extraInfo?.owner ? look : undefined,
    isWanted: () => !cancelled?.aborted,
    ask: (conflict) => popConflictTip(conflict, locked.signal, cancelled),
  });
  return check.check().finally(() => emitter.off('safebox:closed', lock));
}

function withoutOwnName(file: FileItem): FileItem {
  const { ext_info: info } = file;
  const isOwn = Number(info?.upload_uin) === Number(store.state.userInfo.uin);
  return isOwn ? { ...file, ext_info: { ...info, upload_nickname: undefined } } : file;
}
