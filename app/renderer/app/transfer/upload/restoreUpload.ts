/*
 * Builds tasks again from stored records. The record's shape leads to a wish, a group or a single
 * task, and the children of groups and trees come back to restoreTask one by one. An entry that
 * lacks its essentials is dropped, so that the others still return. The work is done in generators
 * that pause after each child, which lets the caller spread a long list over time. The destination
 * node made last is kept between calls, so tasks may share one.
 */
import type { Steps } from '@shared/base/inSteps';
import { parseRecord } from '@shared/base/parseRecord';
import { FileNode } from '@shared/model/fileNode';
import { parseCommonFields, parseItem, stateOf } from '../records/commonFields';
import { fields, number, text, type Fields } from '../records/storedValues';
import { TaskState, type ExtraInfo } from '../tasks';
import { BelongTask } from './belongTask';
import { parseChoices, parseReplaced } from './conflicts/storedChoices';
import { FileTask } from './fileTask';
import { LocalFileNode, UPLOAD_CATEGORIES } from './localFileNode';
import { unpackTask } from './packedTree';
import { PATH_END } from './records';
import { TreeTask, type UploadTask } from './treeTask';
import { uploadEngine, type UploadEngine } from './uploadEngine';
import { UploadWish } from './uploadWish';

/**
 * The task of a stored record; nothing for a record that can't be read. A file or folder waits to be
 * queued. A group comes back paused, for the safebox is locked at a start.
 */
export function* restoreUpload(
  record: unknown,
  engine: UploadEngine = uploadEngine,
): Steps<UploadTask | BelongTask | UploadWish | undefined> {
  // A wish is told by wish_, a group by the list in childTask_; what has neither is taken for a
  // file or folder.
  const stored = fields(record);
  if (stored.wish_) return restoreWish(stored);
  const isGroup = Array.isArray(stored.childTask_);
  return yield* isGroup ? restoreGroup(engine, stored) : restoreTask(engine, stored, false);
}

function restoreWish(stored: Fields): UploadWish | undefined {
  // Passing true builds the node as a folder's, which may do without a local path.
  const fileNode = buildFileNodeFromRecord(fields(stored.fileNode_), true);
  const { paths, isWhole, destDir } = fields(stored.wish_);
  const category = fileNode?.getCategory();
  if (!fileNode || !category || category === 'zvNote') return undefined;
  return new UploadWish({
    name: fileNode.getName(),
    // Older clients have stored a list.
    paths: Array.isArray(paths) ? paths.map(String) : text(paths)?.split(PATH_END),
    uploadContext: { category, extraInfo: extraInfoOf(fields(stored.extraInfo_)) },
    destDir: restoreFolder(fields(destDir)),
    isWhole: isWhole === true,
    restored: taskOptionsOf(stored, false),
  });
}

function restoreFolder(stored: Fields): FileNode | undefined {
  // The topmost folder has nothing above it, so the missing key ends the recursion here.
  const key = text(stored.dir_key);
  if (!key) return undefined;
  const folder = new FileNode({
    dir_key: key,
    pdir_key: text(stored.pdir_key),
    dir_name: text(stored.dir_name),
    zyvo_team_dir_info: { auth_level: number(stored.auth_level) },
  });
  folder.setParent(restoreFolder(fields(stored.above)));
  return folder;
}

function* restoreGroup(engine: UploadEngine, stored: Fields): Steps<BelongTask | undefined> {
  const children = yield* restoreAll(engine, listOf(stored.childTask_), fields, true);
  // A group is not brought back when none of its children could be.
  if (children.length === 0) return undefined;
  // If stateOf answers something other than the stored state, the group is marked as awaited
  // below.
  const state = stateOf(stored, true);
  const group = new BelongTask({ belongInfo: { name: 'safebox' }, state });
  group.setAwaited(state !== stored.saveState_);
  group.addSubTasks(children);
  return group;
}

/**
 * Keeps the order of the entries. recordOf makes a record of each: full records go through fields,
 * packed ones through unpackTask. The yield also follows an entry that was dropped, so a list of
 * unreadable ones gives way just as often.
 */
function* restoreAll(
  engine: UploadEngine,
  entries: unknown[],
  recordOf: (entry: unknown) => Fields,
  isPaused: boolean,
): Steps<UploadTask[]> {
  const tasks: UploadTask[] = [];
  for (const entry of entries) {
    const task = yield* restoreTask(engine, recordOf(entry), isPaused);
    if (task) tasks.push(task);
    yield;
  }
  return tasks;
}

function* restoreTask(
  engine: UploadEngine,
  stored: Fields,
  isPaused: boolean,
): Steps<UploadTask | undefined> {
  const isFolder = stored.treeTask_ === true;
  const fileNode = buildFileNodeFromRecord(fields(stored.fileNode_), isFolder);
  const restored = taskOptionsOf(stored, isPaused);
  // The record holds the destination's id but not its name, which is therefore the last part of
  // the path: "/Docs/Trips" gives "Trips".
  const dirName = restored.destPathText?.split('/').at(-1);
  const destDir =
    fileNode && buildDestDirNodeFromRecord(fields(stored.destDirNode_), fileNode, dirName);
  // Stopped tasks don't come back either. Inside a tree, each entry dropped here makes the
  // children fewer than the entries, which restoreChildren takes note of.
  if (!fileNode || !destDir || restored.state === TaskState.STOP) return undefined;

  // Its task knows what was left out of a folder, and what has changed in it.
  fileNode.setSize(number(stored.size_) ?? fileNode.getSize());
  fileNode.setReplaced(parseReplaced(stored.replaced_));
  if (stored.overwrite_ === true) fileNode._choice = 'replace';
  const Task = isFolder ? TreeTask : FileTask;
  const task = new Task(engine, { fileNode, destDir, restored });
  task.setExtraInfo(extraInfoOf(fields(stored.extraInfo_)));
  // A pause is handed down: once one folder is paused, all levels below it are restored with
  // isPaused set.
  if (task instanceof TreeTask)
    yield* restoreChildren(engine, task, stored, isPaused || task.isPause());
  return task;
}

function* restoreChildren(
  engine: UploadEngine,
  task: TreeTask,
  stored: Fields,
  isPaused: boolean,
): Steps {
  // Children come in three forms: a JSON text at the root of a packed tree, a list for a folder
  // within it, since the outer text has been parsed by then, or full records in subTasks.
  const packed = stored.packedSubTasks_;
  // Of a text that can't be read, nothing: the local folder is then read again.
  const entries = listOf(
    typeof packed === 'string' ? parseRecord(packed) : (packed ?? stored.subTasks),
  );
  // A packed entry leaves out what follows from its folder, so unpackTask needs the folder's
  // record for the path, destination and category.
  const recordOf = packed ? (entry: unknown) => unpackTask(entry, stored) : fields;
  const children = yield* restoreAll(engine, entries, recordOf, isPaused);
  if (children.length === 0) return;
  // With three entries of which one has no name, two children return and the flag is true.
  task.hasLostSubTask_ = children.length < entries.length;
  task.restoreSubTasks(children);
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

function buildFileNodeFromRecord(stored: Fields, isFolder: boolean): LocalFileNode | undefined {
  const item = parseItem(stored, isFolder);
  const path = text(fields(stored._raw_file).path);
  const category = UPLOAD_CATEGORIES.find((known) => known === stored._category);
  // Name and known category are required of both kinds, a local path only of a file.
  if (!item || !text(stored._name) || !category || (!path && !isFolder)) return undefined;
  const node = new LocalFileNode({
    ...item,
    _raw_file: path ? { path } : undefined,
    _category: category,
  });
  node.setSize(item.file_size);
  node.__total_tasks = number(stored.__total_tasks) ?? 0;
  // A folder that is prepared with this still set has its local content read again first.
  node._unread = isFolder;
  return node;
}

/**
 * Holds one node only: tasks bound for A, A, B and A get three nodes, as B takes the place of the
 * first A.
 */
let lastDestDir: LocalFileNode | undefined;

/** Tasks that follow each other mostly have the same destination, and so they share its node. */
function buildDestDirNodeFromRecord(stored: Fields, node: LocalFileNode, dir_name?: string) {
  const key = text(stored._id);
  if (!key) return undefined;
  // The destination is the item's own folder, so the destination's parent is the item's ppdir key.
  const place = {
    ...{ dir_key: key, dir_name, pdir_key: node.getPPdirKey() },
    _category: node.getCategory(),
  };
  // All three must agree. The name isn't compared, so the node keeps the one it was first built
  // with.
  const isSame =
    lastDestDir?.getId() === key &&
    lastDestDir.getPdirKey() === place.pdir_key &&
    lastDestDir.getCategory() === place._category;
  if (isSame) return lastDestDir;
  lastDestDir = new LocalFileNode(place);
  lastDestDir.setParent(restoreFolder(fields(stored.above)));
  return lastDestDir;
}

/**
 * Serves files, trees and wishes alike, so fields that a kind doesn't store end up undefined or
 * false. Without stored choices, a tree works them out from its nodes when they are first asked
 * for.
 */
function taskOptionsOf(stored: Fields, isPaused: boolean) {
  const batch = fields(stored.batchInfo_);
  return {
    ...parseCommonFields(stored, isPaused),
    destPathText: text(stored.destPathText_),
    choices: stored.choices_ ? parseChoices(stored.choices_) : undefined,
    isPartial: stored.isPartial_ === true,
    tmpFileId: text(stored.tmpFileId_),
    isRetried: stored.isRetried_ === true,
    isSnapshot: stored.fileDelete_ === true,
    batchId: text(batch.batch_id),
    batchTotal: number(batch.batch_total),
    batchIndex: number(batch.current_index),
  };
}

/**
 * An owner needs both its parts: with a uin but no key, or a uin of 0, there is none.
 */
function extraInfoOf(stored: Fields): ExtraInfo {
  const owner = fields(stored.owner);
  const [uin, key] = [number(owner.share_root_dir_uin), text(owner.share_root_dir_key)];
  return {
    owner: uin && key ? { share_root_dir_uin: uin, share_root_dir_key: key } : undefined,
    team_uin: number(stored.team_uin),
    wish: text(stored.wish),
    upload_id: text(stored.upload_id),
  };
}
