/*
 * Turns stored records back into live download tasks, checking each value by type since a record
 * may be damaged. A row is split into options, which say what to fetch and where to put it, and
 * progress, which says how far it had come; both go to the constructor of a file or folder task.
 * Folders recurse into their recorded children. Rows that came by the same link share one object,
 * kept in a map for as long as the module lives.
 */
import { FileNode } from '@shared/model/fileNode';
import { stringCipher } from '../records';
import { parseCommonFields, parseItem } from '../records/commonFields';
import { fields, number, text, texts, type Fields } from '../records/storedValues';
import { TaskState } from '../tasks';
import type { DownloadOptions, RecordedProgress, ShareProtocolInfo } from './downloadOptions';
import { FileTask } from './fileTask';
import { TreeTask, type DownloadTask } from './treeTask';

/** Nothing for a damaged record. A folder with a damaged child is listed anew, so that none is lost. */
export function restoreDownload(
  record: unknown,
  isPaused = false,
  wish?: string,
): DownloadTask | undefined {
  const row = fields(record);
  const options = parseOptions(row, wish);
  const progress = parseProgress(row, isPaused);
  if (!options || !progress.uniqueId || progress.state === TaskState.STOP) return undefined;
  // The progress carries a `uniqueId`, so the file counts as begun: destroying it unfinished also
  // discards what may lie on the disk.
  if (!options.fileNode.isDir()) return new FileTask(options, progress);
  const folder = new TreeTask(options, progress);
  if (row.hasPreload_ !== true || !Array.isArray(row.subTasks)) return folder;
  // A paused folder pauses all below it. The outermost folder's id is handed down as `wish`, just
  // as when children are first made from a listing.
  const children = row.subTasks.map((child) =>
    restoreDownload(child, isPaused || folder.isPause(), wish ?? folder.uniqueId_),
  );
  // One child without a task is enough to drop all the recorded ones; an empty list passes.
  if (children.every((child) => child !== undefined)) folder.restoreSubTasks(children);
  return folder;
}

function parseOptions(row: Fields, wish?: string): DownloadOptions | undefined {
  const item = parseItem(row.fileNode_, row.treeTask_ === true);
  const savePath = text(row.savePath_);
  if (!item || !savePath) return undefined;
  return {
    fileNode: new FileNode(item),
    savePath,
    overwrite: row.overwrite_ === true,
    shareDir: parseShareDir(row.shareDir_),
    protocol: parseProtocol(row.protocol_),
    wish,
    formerName: row.hasLocalName_ === true ? text(row.name_) : undefined,
  };
}

function parseProgress(row: Fields, isPaused: boolean): RecordedProgress {
  return {
    ...parseCommonFields(row, isPaused),
    size: number(row.size_) ?? 0,
    name: text(row.name_),
    hasLostSubTask: row.hasLostSubTask_ === true,
    cleared: texts(row.cleared_),
  };
}

/**
 * The order decides: safebox, then team, then owner. A `team_uin` of 0 falls through to the owner,
 * and an empty object ends as null.
 */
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
  // Built from the password as stored, still encrypted, so a password changed later in the shared
  // object doesn't alter the key.
  const form = JSON.stringify([share_key, pwd]);
  const known = links.get(form);
  if (known) return known;
  const link = {
    share_key,
    file_owner: number(file_owner),
    pwd: stringCipher.decrypt(text(pwd) ?? ''),
    protocol: true,
  } as const;
  links.set(form, link);
  return link;
}
