import { FileNode } from '@shared/model/fileNode';
import { stringCipher } from '../records';
import { fields, number, text } from '../records/storedValues';
import { ALIVE_STATES, TaskState, type zvTask } from '../tasks';
import type { DownloadOptions, RecordedProgress } from './downloadOptions';

/** What the records of files and folders share. It holds no address, cookie or plain password. */
export function recordOf(task: zvTask, options: DownloadOptions) {
  const { fileNode, protocol, shareDir } = options;
  const { ret, msg } = task.getErrorInfo();
  return {
    id_: task.getId(),
    uniqueId_: task.uniqueId_,
    fileNode_: {
      _ppdir_key: fileNode.getPPdirKey(),
      _pdir_key: fileNode.getPdirKey(),
      _id: fileNode.getId(),
      _file_size: fileNode.getSize(),
      _name: fileNode.getName(),
      _type: fileNode.getType(),
    },
    name_: task.getName(),
    hasLocalName_: options.formerName !== undefined,
    size_: task.getSize(),
    type_: task.getType(),
    bizType_: task.getBizType(),
    savePath_: options.savePath,
    destPathText_: task.getDestPathText(),
    completeTime_: task.completeTime_,
    overwrite_: Boolean(options.overwrite),
    saveState_: task.getState(),
    shareDir_: { ...shareDir, ...(shareDir?.owner && { owner: { ...shareDir.owner } }) },
    errorInfo_: { ret, msg },
    protocol_: protocol
      ? {
          file_owner: protocol.file_owner,
          protocol: true,
          pwd: stringCipher.encrypt(protocol.pwd),
          share_key: protocol.share_key,
        }
      : null,
  };
}

export interface ParsedRecord {
  options: DownloadOptions;
  progress: RecordedProgress;
  /** Of a folder whose preparation had ended. */
  subTasks?: unknown[];
}

/** Nothing for a damaged record. What was under way waits, or is paused along with its folder. */
export function parseRecord(
  record: unknown,
  isPaused: boolean,
  wish?: string,
): ParsedRecord | undefined {
  const row = fields(record);
  const fileNode = parseNode(row.fileNode_, row.treeTask_ === true);
  const savePath = text(row.savePath_);
  const uniqueId = text(row.uniqueId_);
  const recorded = Object.values(TaskState).find((state) => state === (row.saveState_ || 'wait'));
  if (!fileNode || !savePath || !uniqueId || !recorded || recorded === TaskState.STOP) return;
  const waiting = isPaused ? TaskState.PAUSE : TaskState.IDLE;
  const { ret, msg } = fields(row.errorInfo_);
  return {
    options: {
      fileNode,
      savePath,
      overwrite: row.overwrite_ === true,
      shareDir: parseShareDir(row.shareDir_),
      protocol: parseProtocol(row.protocol_),
      wish,
      formerName: row.hasLocalName_ === true ? text(row.name_) : undefined,
    },
    progress: {
      uniqueId,
      state: ALIVE_STATES.includes(recorded) ? waiting : recorded,
      size: number(row.size_) ?? 0,
      name: text(row.name_),
      errorInfo: { ret: number(ret), msg: text(msg) },
      completeTime: row.completeTime_ instanceof Date ? row.completeTime_ : undefined,
      hasLostSubTask: row.hasLostSubTask_ === true,
      cleared: Array.isArray(row.cleared_)
        ? row.cleared_.filter((key) => typeof key === 'string')
        : [],
    },
    subTasks: row.hasPreload_ === true && Array.isArray(row.subTasks) ? row.subTasks : undefined,
  };
}

function parseNode(stored: unknown, isFolder: boolean): FileNode | undefined {
  const { _id, _name, _pdir_key, _ppdir_key, _file_size } = fields(stored);
  const [id, name] = [text(_id), text(_name) ?? ''];
  if (!id) return undefined;
  const place = { pdir_key: text(_pdir_key), ppdir_key: text(_ppdir_key) };
  return new FileNode(
    isFolder
      ? { ...place, dir_key: id, dir_name: name }
      : { ...place, file_id: id, filename: name, file_size: number(_file_size) ?? 0 },
  );
}

function parseShareDir(stored: unknown): DownloadOptions['shareDir'] {
  if (fields(stored).safebox === true) return { safebox: true };
  const team_uin = number(fields(stored).team_uin);
  if (team_uin) return { team_uin };
  const owner = fields(fields(stored).owner);
  const [uin, key] = [number(owner.share_root_dir_uin), text(owner.share_root_dir_key)];
  if (uin === undefined || !key) return null;
  return { sharedir: true, owner: { share_root_dir_uin: uin, share_root_dir_key: key } };
}

function parseProtocol(stored: unknown): DownloadOptions['protocol'] {
  const { share_key, file_owner, pwd } = fields(stored);
  if (typeof share_key !== 'string') return undefined;
  const password = stringCipher.decrypt(text(pwd) ?? '');
  return { protocol: true, share_key, file_owner: number(file_owner), pwd: password };
}
