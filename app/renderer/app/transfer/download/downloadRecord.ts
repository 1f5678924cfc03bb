import { FileNode } from '@shared/model/fileNode';
import { stringCipher } from '../records';
import { commonFields, parseCommonFields } from '../records/commonFields';
import { fields, number, text } from '../records/storedValues';
import { TaskState } from '../tasks';
import type { DownloadOptions, RecordedProgress, ShareProtocolInfo } from './downloadOptions';
import type { DownloadTask } from './treeTask';

/** What the records of files and folders share. It holds no address, cookie or plain password. */
export function recordOf(task: DownloadTask, options: DownloadOptions) {
  const { protocol, shareDir } = options;
  return {
    ...commonFields(task),
    hasLocalName_: options.formerName !== undefined,
    savePath_: options.savePath,
    overwrite_: Boolean(options.overwrite),
    shareDir_: { ...shareDir, ...(shareDir?.owner && { owner: { ...shareDir.owner } }) },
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

/** Nothing for a damaged record. */
export function parseRecord(
  record: unknown,
  isPaused: boolean,
  wish?: string,
): ParsedRecord | undefined {
  const row = fields(record);
  const fileNode = parseNode(row.fileNode_, row.treeTask_ === true);
  const savePath = text(row.savePath_);
  const common = parseCommonFields(row, isPaused);
  if (!fileNode || !savePath || !common.uniqueId || common.state === TaskState.STOP) return;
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
      ...common,
      size: number(row.size_) ?? 0,
      name: text(row.name_),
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

/** By their stored form. All that comes by one link shares it, and so the password that the user gives anew. */
const links = new Map<string, ShareProtocolInfo>();

function parseProtocol(stored: unknown): DownloadOptions['protocol'] {
  const { share_key, file_owner, pwd } = fields(stored);
  if (typeof share_key !== 'string') return undefined;
  const form = JSON.stringify([share_key, pwd]);
  const known = links.get(form);
  if (known) return known;
  const password = stringCipher.decrypt(text(pwd) ?? '');
  const link = {
    share_key,
    file_owner: number(file_owner),
    pwd: password,
    protocol: true,
  } as const;
  links.set(form, link);
  return link;
}
