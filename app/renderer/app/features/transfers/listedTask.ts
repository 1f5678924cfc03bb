import type { RootState } from '@core/store';
import type { FileNode } from '@shared/model/fileNode';
import type { RecordedTask } from '@transfer/records';
import type { ShareProtocolInfo } from '@transfer/download';
import { OfflineTask } from '@transfer/offline';
import type { ParentTask } from '@transfer/tasks';

/** A task as the transfer list knows it: a transfer of this window, or one that the service makes. */
export type ListedTask = WindowTask | OfflineTask;

export interface WindowTask extends RecordedTask {
  /** The safebox group has none. */
  getFileNode?(): (FileNode & { getCategory?(): string | undefined }) | undefined;
  /** Of an upload: the cloud folder that receives it. */
  getDestDirNode?(): FileNode | undefined;
  /** Of a download: somebody else's link, by which it comes. */
  getLink?(): ShareProtocolInfo | undefined;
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

/** The group of the uploads into it, or a download from it. */
export function isOfSafebox(task: ListedTask): boolean {
  return !isOffline(task) && task.getCategory?.() === 'safebox';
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
  return categoryOf(task) === 'team';
}

export function isOfDrive(task: WindowTask): boolean {
  return categoryOf(task) === 'disk';
}

export function categoryOf(task: WindowTask): string | undefined {
  return task.getCategory?.() ?? task.getFileNode?.()?.getCategory?.();
}
