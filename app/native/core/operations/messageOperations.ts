import type { CommandName } from '@protocol';
import { messages, type NativeRecord } from '../records';
import type { CoreContext } from './coreContext';
import { once, type Operations } from './operation';

/** Operations that are one command: its request message in, its answer out. */
const commands = {
  checkPackageDownloadFiles: 'DiskFilePackageDownload',
  fetchRecycleList: 'DiskRecycleList',
  restoreRecycleItem: 'DiskRecycleDirFileBatchRestore',
  clearRecycleItem: 'DiskRecycleDirFileClear',
  addShareLink: 'ZyvoShareAddV2',
  deleteShareLink: 'ZyvoShareDelete',
  fetchShareLinkList: 'ZyvoShareList',
  addSharePassword: 'ZyvoSharePwdCreate',
  modifySharePassword: 'ZyvoSharePwdModify',
  deleteSharePassword: 'ZyvoSharePwdDelete',
  searchTips: 'FileSearchTipsList',
  verifySafeBoxPassword: 'SafeBoxPasswordVerify',
  fetchUserConfig: 'DiskUserConfigGet',
  addNote: 'NoteAdd',
  deleteNote: 'NoteDelete',
  fetchTeamUserAndGroupList: 'ZyvoTeamUserAndGroupGet',
  addTeamUser: 'ZyvoTeamUserAdd',
  deleteTeamUser: 'ZyvoTeamUserBatchDelete',
  modifyTeamUser: 'ZyvoTeamUserModify',
  addTeamGroup: 'ZyvoTeamMemberGroupAdd',
  modifyTeamGroup: 'ZyvoTeamGroupModify',
  deleteTeamGroup: 'ZyvoTeamMemberGroupDel',
  operateTeamGroupMember: 'ZyvoTeamGroupMemberOp',
  fetchRecordList: 'ZyvoPageGetRecordList',
  fetchDirRecordList: 'ZyvoPageGetDirRecordList',
  fetchRecordDetailList: 'ZyvoPageGetRecordDetailList',
  addTeamUserInvitation: 'ZyvoTeamUserInvite',
  modifyTeamUserInvitation: 'ZyvoTeamUserInviteModify',
  fetchNoticeList: 'ZyvoPageGetNoticeList',
  fetchUnreadNoticeCount: 'ZyvoGetUnreadNoticeCount',
  operateTeamDirUser: 'ZyvoTeamDirUserBatchOp',
  fetchTeamDirUserList: 'ZyvoTeamDirUserList',
  deleteNoticeItem: 'ZyvoDelNoticeItem',
  processNoticeItem: 'ZyvoProcessNoticeItem',
  fetchTeamData: 'ZyvoTeamTeamDataGet',
  modifyTeam: 'ZyvoTeamModifyTeam',
} as const satisfies Record<string, CommandName>;

export function messageOperations({ caller }: CoreContext): Operations {
  const operation = (command: CommandName) =>
    once(async (message: NativeRecord) => {
      const answer = await caller.call(command, message.fields);
      return [new messages[`${command}MsgRsp`](answer)];
    });
  return Object.fromEntries(
    Object.entries(commands).map(([name, command]) => [name, operation(command)]),
  );
}
