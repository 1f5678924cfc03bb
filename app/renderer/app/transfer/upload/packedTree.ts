/**
 * The children of a large tree as one JSON text: whole records of a hundred thousand tasks would
 * hold the window for seconds at every write. An entry tells only what doesn't follow from its folder.
 */
import { fields, text, type Fields } from '../records/storedValues';
import type { UploadTask, TreeTask } from './treeTask';

/** Of each folder, until something changes below it. */
const texts = new WeakMap<TreeTask, string | undefined>();

export function packChildren(folder: TreeTask): string {
  if (!texts.has(folder)) folder.$on('subTaskChange', () => texts.set(folder, undefined));
  const packed = texts.get(folder) || (folder.getSubTasks() as UploadTask[]).map(packTask).join();
  texts.set(folder, packed);
  return `[${packed}]`;
}

/** The record of one entry. Its own entries stay packed. */
export function unpackTask(entry: unknown, folder: Fields): Fields {
  const [name, size, state, rest, entries] = Array.isArray(entry) ? (entry as unknown[]) : [];
  const { id, ...more } = fields(rest);
  const above = fields(folder.fileNode_);
  const path = text(fields(above._raw_file).path);
  return {
    ...more,
    fileNode_: {
      _id: id ?? name,
      _name: name,
      _file_size: size,
      _pdir_key: above._id,
      _ppdir_key: above._pdir_key,
      _category: above._category,
      _raw_file: { path: path && `${path}/${text(name)}` },
    },
    destDirNode_: { _id: above._id },
    destPathText_: `${text(folder.destPathText_) ?? ''}/${text(above._name)}`,
    extraInfo_: folder.extraInfo_,
    saveState_: state,
    treeTask_: entries !== undefined,
    packedSubTasks_: entries,
  };
}

function packTask(task: UploadTask): string {
  const head = `${JSON.stringify(task.getName())},${task.getSize()},"${task.getState()}"`;
  const errorInfo_ = task.isFail() ? task.getErrorInfo() : undefined;
  if ('treeTask_' in task) {
    const rest = {
      id: task.getFileNode().getId(),
      errorInfo_,
      choices_: task.getChoices(),
      isPartial_: task.isPartial_ || undefined,
    };
    return `[${head},${JSON.stringify(rest)},${packChildren(task)}]`;
  }
  const tmpFileId_ = task.isDone() ? undefined : task.getCloudId();
  const overwrite_ = task.replacesExisting() || undefined;
  if (!errorInfo_ && !tmpFileId_ && !overwrite_) return `[${head}]`;
  const replaced_ = task.getFileNode().getReplaced();
  return `[${head},${JSON.stringify({ errorInfo_, tmpFileId_, overwrite_, replaced_ })}]`;
}
