import { store } from '@core/store';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { groupOf } from '@shared/model/shareDirNode';

/** Whether the user may edit it with a program of this computer, wherever it is shown. */
export function canEdit(item: FileNode | undefined): item is FileNode {
  return item !== undefined && item.isLocalDocument() && mayChange(item);
}

/** Whether this computer has a program for it. Systems that can't tell may have one. */
export async function hasProgram(item: FileNode): Promise<boolean> {
  return (await bridge().nativeMonitor.hasApplicationFor?.(item.getExt())) ?? true;
}

/** A group's owner may change all in it, another member what is theirs; in a team that's a matter of levels. */
export function mayChange(item: FileNode): boolean {
  const group = groupOf(item);
  if (group) return isUser(group.getOwnerUin()) || isUser(item.getOwnerUin());
  return !item.isBelongTeam() || item.hasTeamAuth('MODIFY');
}

function isUser(uin: number | undefined): boolean {
  return uin === Number(store.state.userInfo.uin);
}
