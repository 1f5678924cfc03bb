/** The typed calls that are one command each: its request in, its answer out. */
import type { CommandAnswer, CommandName, CommandRequest } from './commands';

export type CommandTable = Record<string, CommandName>;

/**
 * The value of each entry picks the types: `addNote: 'NoteAdd'` becomes a function from the
 * request of `NoteAdd` to a promise of its answer.
 */
export type BuiltCalls<Table extends CommandTable> = {
  [Call in keyof Table]: (
    request: CommandRequest<Table[Call]>,
  ) => Promise<CommandAnswer<Table[Call]>>;
};

/**
 * `as const` keeps each command's exact name as its type. Annotated as a plain `CommandTable`,
 * every call would take the request of any command. `satisfies` still refuses a name that is no
 * command.
 */
export const diskCalls = {
  checkPackageDownloadFiles: 'DiskFilePackageDownload',
  createDirReqRsp: 'DiskDirCreate',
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
} as const satisfies CommandTable;

/**
 * A table of its own even for one call, so `BuiltCalls` can be applied to it as to the others.
 */
export const userCalls = {
  fetchUserConfig: 'DiskUserConfigGet',
} as const satisfies CommandTable;

export const noteCalls = {
  addNote: 'NoteAdd',
  deleteNote: 'NoteDelete',
} as const satisfies CommandTable;

/**
 * The keys are free names and need not resemble their commands: `fetchTeamData` has the types of
 * `ZyvoTeamTeamDataGet`.
 */
export const teamCalls = {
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
} as const satisfies CommandTable;
