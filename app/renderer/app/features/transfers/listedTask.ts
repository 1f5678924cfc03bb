import type { FileNode } from '@shared/model/fileNode';
import type { RecordedTask } from '@transfer/records';
import type { ParentTask } from '@transfer/tasks';

/** A task as the transfer list knows it. */
export interface ListedTask extends RecordedTask {
  /** The safebox group has none. */
  getFileNode?(): FileNode | undefined;
  /** Of an upload: the cloud folder that receives it. */
  getDestDirNode?(): FileNode | undefined;
}

export type ListedParent = ListedTask & ParentTask;

export function isSafeboxGroup(task: ListedTask): boolean {
  return task.getBizType() === 'belong';
}
