/*
 * Names the access levels of a team folder and lists those that can be given.
 */
import { teamAuth } from '@shared/model/teamAuth';

/** The levels that can be given on a folder. */
export const folderLevels = [
  { level: teamAuth.COPY_MOVE, title: '可编辑', allows: '修改/删除/上传/查看/下载/分享' },
  { level: teamAuth.UPLOAD, title: '可上传', allows: '上传/查看/下载/分享' },
  { level: teamAuth.READ, title: '可查看', allows: '查看/下载/分享' },
] as const;

export function levelName(level: number = teamAuth.READ): string {
  if (level <= teamAuth.TEAM_MANAGE) return '管理员';
  if (level <= teamAuth.DIR_MANAGE) return '所有者';
  // The first match wins, so the list must stay in ascending order of level.
  return folderLevels.find((each) => level <= each.level)?.title ?? '可查看';
}
