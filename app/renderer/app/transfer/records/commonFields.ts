/*
 * Turns what all tasks share into a plain record and reads it back in a later run. Writing copies
 * single values out of the task and its node, while reading takes nothing on faith: a value of the
 * wrong kind becomes undefined or a default instead of an error.
 */
import type { FileNode } from '@shared/model/fileNode';
import { ALIVE_STATES, TaskState, type TaskOptions, type zvTask } from '../tasks';
import { fields, number, text, type Fields } from './storedValues';

/** What the records of all transfers tell alike. */
export function commonFields(task: zvTask & { getFileNode(): FileNode }) {
  const node = task.getFileNode();
  const { ret, msg } = task.getErrorInfo();
  return {
    id_: task.getId(),
    uniqueId_: task.getUniqueId(),
    fileNode_: {
      _ppdir_key: node.getPPdirKey(),
      _pdir_key: node.getPdirKey(),
      _id: node.getId(),
      _file_size: node.getSize(),
      _name: node.getName(),
      _type: node.getType(),
    },
    name_: task.getName(),
    size_: task.getSize(),
    type_: task.getType(),
    bizType_: task.getBizType(),
    destPathText_: task.getDestPathText(),
    completeTime_: task.completeTime_,
    saveState_: task.getLastingState(),
    errorInfo_: { ret, msg },
  };
}

export function parseCommonFields(stored: Fields, isPaused: boolean) {
  // A missing `errorInfo_` gives an empty object here, so both parts end up undefined.
  const { ret, msg } = fields(stored.errorInfo_);
  // A sealed record has it as a text.
  const { completeTime_: told } = stored;
  // NaN makes an invalid date of a missing or empty text, which the check below turns into
  // undefined.
  const time = new Date(told instanceof Date ? told : (text(told) ?? NaN));
  return {
    state: stateOf(stored, isPaused),
    uniqueId: text(stored.uniqueId_),
    errorInfo: { ret: number(ret), msg: text(msg) },
    completeTime: Number.isNaN(time.getTime()) ? undefined : time,
  } satisfies Partial<TaskOptions>;
}

/** What a task's node was made of; nothing where that can't be read. */
export function parseItem(stored: unknown, isFolder: boolean) {
  const { _id, _name, _pdir_key, _ppdir_key, _file_size } = fields(stored);
  const [id, name] = [text(_id), text(_name) ?? ''];
  // A node can do without a name, which becomes empty, but not without its id.
  if (!id) return undefined;
  return {
    ...(isFolder ? { dir_key: id, dir_name: name } : { file_id: id, filename: name }),
    pdir_key: text(_pdir_key),
    ppdir_key: text(_ppdir_key),
    file_size: number(_file_size) ?? 0,
  };
}

/** What was at work waits, or is paused along with its folder. */
export function stateOf(stored: Fields, isPaused: boolean): TaskState {
  // An unknown or missing state finds nothing and is treated like one at work. Only a known state
  // outside `ALIVE_STATES` is kept, whatever `isPaused` says.
  const state = Object.values(TaskState).find((known) => known === stored.saveState_);
  if (state && !ALIVE_STATES.includes(state)) return state;
  return isPaused ? TaskState.PAUSE : TaskState.IDLE;
}
