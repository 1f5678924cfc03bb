import type { RootState } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import type { RecordedTask } from '@transfer/records';
import { OfflineTask } from '@transfer/offline';
import type { ParentTask } from '@transfer/tasks';

/** A task as the transfer list knows it: a transfer of this window, or one that the service makes. */
export type ListedTask = WindowTask | OfflineTask;

export interface WindowTask extends RecordedTask {
  /** The safebox group has none. */
  getFileNode?(): FileNode | undefined;
  /** Of an upload: the cloud folder that receives it. */
  getDestDirNode?(): FileNode | undefined;
  /** Of an uploaded file: its key. */
  getCloudId?(): string | undefined;
}

export type ListedParent = WindowTask & ParentTask;

export function isOffline(task: object): task is OfflineTask {
  return task instanceof OfflineTask;
}

export function isSafeboxGroup(task: ListedTask): boolean {
  return task.getBizType() === 'belong';
}

/** An upload into it, their group, or a download from it. */
export function isOfSafebox(task: ListedTask): boolean {
  return !isOffline(task) && task.getCategory() === 'safebox';
}

/** The safebox's tasks neither show nor go on again until its password is given. */
export function wantsPassword(task: ListedTask, { safebox }: RootState): boolean {
  return isOfSafebox(task) && (safebox?.loginTimeout ?? true);
}

/** What stands for the task's name while it wants the password. */
export function coverName(task: ListedTask, state: RootState): string | undefined {
  return wantsPassword(task, state) && !isSafeboxGroup(task) ? '保险箱文件' : undefined;
}

export function isOfTeam(task: WindowTask): boolean {
  return task.getCategory() === 'team';
}

/** The folder of a shared group into which it goes, or from which it comes. */
export function groupFolderOf(task: ListedTask): string | undefined {
  if (isOffline(task) || task.getCategory() !== 'sharedir') return undefined;
  return task.getDestDirNode?.()?.getId() ?? task.getFileNode?.()?.getPdirKey();
}

export function isOfDrive(task: WindowTask): boolean {
  return task.getCategory() === 'disk';
}
