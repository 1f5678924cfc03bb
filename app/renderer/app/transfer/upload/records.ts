/*
 * Turns upload tasks, groups and wishes into plain records for storing. Files, trees and wishes
 * start from the same base in recordTask and add fields of their own; a group writes its few
 * fields itself. Small trees and groups reach their children through toRecord, so one call at the
 * top covers what lies below. Restoring reads the fields back by these names, so a renamed field
 * must be renamed there too.
 */
import type { FileNode } from '@shared/model/fileNode';
import type { RecordedTask, TaskRecord } from '../records';
import { commonFields } from '../records/commonFields';
import { FolderTask, type ParentTask } from '../tasks';
import type { BelongTask } from './belongTask';
import type { FileTask } from './fileTask';
import { packChildren } from './packedTree';
import type { TreeTask, UploadTask } from './treeTask';
import type { UploadWish } from './uploadWish';

/** The children of a tree with more items than this are packed. */
const LARGE_TREE = 500;
/** No path holds it. */
export const PATH_END = '\0';

export function recordFileTask(task: FileTask) {
  const { height, width, take_time, latitude, longitude } = task.getFileNode().getExtInfo();
  // A task without batch details counts as the first of one: total 1, index 0.
  const { batch_id, batch_total = 1, current_index = 0 } = task.getBatchInfo();
  const common = recordTask(task);
  return {
    ...common,
    fileNode_: { ...common.fileNode_, ext_info: { height, width, take_time, latitude, longitude } },
    overwrite_: task.replacesExisting(),
    replaced_: task.getFileNode().getReplaced() ?? null,
    fileDelete_: task.deletesFile(),
    isRetried_: task.isRetried(),
    fileSha1_: task.isDone() ? [] : (task.getFileSha1() ?? null),
    tmpFileId_: task.getCloudId() ?? null,
    batchInfo_: { batch_id: batch_id ?? null, batch_total, current_index },
  };
}

export function recordTreeTask(task: TreeTask) {
  const common = recordTask(task);
  const { __total_tasks } = task.getFileNode();
  const own = {
    ...common,
    fileNode_: { ...common.fileNode_, __total_tasks },
    treeTask_: true,
    hasPreload_: task.hasPreload_,
    isPartial_: task.isPartial_,
    isRetried_: task.isRetried_,
    choices_: task.getChoices(),
    subTasks: [],
  };
  // A finished tree at the top level is stored without its children; a finished one inside another
  // folder still writes them.
  if (task.isDone() && !task.getParent()) return own;
  // At 500 in __total_tasks the children are still full records, at 501 they become one text.
  // Restoring takes packedSubTasks_ first and looks at subTasks only where that is missing.
  return __total_tasks > LARGE_TREE
    ? { ...own, packedSubTasks_: packChildren(task) }
    : { ...own, subTasks: recordChildren(task) };
}

/**
 * That childTask_ is a list is what tells a group from other records when it is restored.
 */
export function recordBelongTask(group: BelongTask) {
  return {
    id_: group.getId(),
    uniqueId_: group.getUniqueId(),
    belongInfo_: { ...group.getBelongInfo() },
    type_: group.getType(),
    name_: group.getName(),
    childTask_: recordChildren(group),
    saveState_: group.getLastingState(),
  };
}

export function recordWish(wish: UploadWish) {
  const { destDir, isWhole } = wish.options;
  // The window stands still while very many texts are stored, but not for one that is long.
  const paths = wish.paths?.join(PATH_END) ?? null;
  // The presence of wish_ marks the record as a wish. Two paths are stored as one text with
  // PATH_END between them, and are split at the same character later; paths is null if the wish
  // has no list.
  return {
    ...recordTask(wish),
    wish_: { paths, isWhole, destDir: destDir && recordFolder(destDir) },
  };
}

interface FolderRecord {
  dir_key: string;
  pdir_key: string;
  dir_name: string;
  auth_level?: number;
  above?: FolderRecord;
}

/** With all above it, for its path is shown. */
function recordFolder(folder: FileNode): FolderRecord {
  // The recursion ends at a folder without a parent, and restoreFolder walks the same nesting
  // back.
  const above = folder.getParent();
  return {
    dir_key: folder.getId(),
    pdir_key: folder.getPdirKey(),
    dir_name: folder.getName(),
    auth_level: folder.getTeamInfo()?.auth_level,
    above: above && recordFolder(above),
  };
}

/**
 * For a child that is a tree, toRecord leads back here, level by level.
 */
function recordChildren(parent: ParentTask): TaskRecord[] {
  return (parent.getSubTasks() as RecordedTask[]).map((child) => child.toRecord());
}

/**
 * The base of the records of files, trees and wishes. A spread replaces nested objects whole, so a
 * caller that adds to fileNode_ has to spread common.fileNode_ into it again.
 */
function recordTask(task: UploadTask | UploadWish) {
  const node = task.getFileNode();
  const common = commonFields(task);
  const { owner, team_uin, wish, upload_id } = task.getExtraInfo() ?? {};
  const dest = task.getDestDirNode();
  // That of an item in a folder is the folder itself.
  const above = task.getParent() instanceof FolderTask ? undefined : dest?.getParent();
  return {
    ...common,
    fileNode_: {
      ...common.fileNode_,
      _raw_file: { path: node.getRawPath() ?? null },
      _category: node.getCategory(),
    },
    destDirNode_: { _id: dest?.getId(), above: above && recordFolder(above) },
    extraInfo_: {
      owner: {
        share_root_dir_uin: owner?.share_root_dir_uin ?? '',
        share_root_dir_key: owner?.share_root_dir_key ?? '',
      },
      team_uin,
      wish,
      upload_id,
    },
  };
}
