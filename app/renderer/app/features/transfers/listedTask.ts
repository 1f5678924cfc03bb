import type { RootState } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import type { RecordedTask } from '@transfer/records';
import type { ParentTask } from '@transfer/tasks';

/** A task as the transfer list knows it. */
export interface ListedTask extends RecordedTask {
  /** The safebox group has none. */
  getFileNode?(): (FileNode & { getCategory?(): string | undefined }) | undefined;
  /** Of a download; an upload's node knows it. */
  getCategory?(): string | undefined;
  /** Of an upload: the cloud folder that receives it. */
  getDestDirNode?(): FileNode | undefined;
}

export type ListedParent = ListedTask & ParentTask;

export function isSafeboxGroup(task: ListedTask): boolean {
  return task.getBizType() === 'belong';
}

/** The safebox's tasks neither show nor go on again until its password is given. */
export function wantsPassword(task: ListedTask, { safebox }: RootState): boolean {
  return isSafeboxGroup(task) && (safebox?.loginTimeout ?? true);
}

export function isOfTeam(task: ListedTask): boolean {
  return (task.getCategory?.() ?? task.getFileNode?.()?.getCategory?.()) === 'team';
}
