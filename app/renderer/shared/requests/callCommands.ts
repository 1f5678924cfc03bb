/*
 * Maps the name of each typed call to the name of the command behind it. The entries come from the
 * protocol's built calls, which are spread in, and from pairs written out below each spread, which
 * win where both name the same call. Several calls may share one command, as `addTeamGroupMember`
 * and `deleteTeamGroupMember` do, so the map can't be turned round to find a call by its command.
 */
import type { NoteBridge, SpaceSdkBridge } from '@bridge';
import type { CommandName } from '@protocol';
import { diskCalls, noteCalls, teamCalls } from '@protocol/builtCalls';

/**
 * `Record` over this union demands an entry for each name, so a call that is added to one of these
 * bridges without a command here fails to compile.
 */
type TypedCall = keyof SpaceSdkBridge['disk'] | keyof SpaceSdkBridge['team'] | keyof NoteBridge;

/** The command that each typed call sends, or would if the engine's copy of the lists didn't answer. */
export const callCommands: Record<TypedCall, CommandName> = {
  ...diskCalls,
  fetchDirFileList: 'DiskDirBatchList',
  fetchDirFileBatchList: 'DiskDirBatchList',
  fetchDirList: 'DiskDirBatchList',
  fetchFileList: 'DiskDirBatchList',
  fetchDirFileListAll: 'DiskDirBatchList',
  fetchDirFileListRecursively: 'DiskDirBatchList',
  fetchDir: 'LibDirPathGet',
  fetchDirPath: 'LibDirPathGet',
  fetchLibFileList: 'LibNewPageListGet',
  fetchSafeBoxList: 'SafeBoxDirBatchList',
  fetchSafeBoxListRecursively: 'SafeBoxDirBatchList',
  fetchRecentShareList: 'ZyvoShareList',
  fetchFileInfo: 'DiskFileBatchQuery',
  fileSearchbyKeyWord: 'FileSearchbyKeyWord',
  checkUploadFile: 'DiskFileUpload',
  checkDownloadFile: 'DiskFileBatchDownload',
  checkDownloadFileList: 'DiskFileBatchDownload',
  checkPreviewFile: 'DiskFileDocDownloadAbs',
  checkCloudPlayFile: 'DiskFileCloudPlay',
  createSafeBoxDir: 'SafeBoxDirCreate',
  deleteDirFile: 'DiskDirFileBatchDelete',
  moveDirFile: 'DiskDirFileBatchMove',
  copyDirFile: 'DiskDirFileBatchCopy',
  modifyDir: 'DiskDirAttrModify',
  modifyFile: 'DiskFileRename',

  ...noteCalls,
  fetchNoteList: 'NotePageListGet',
  fetchNoteDetail: 'NoteDetail',
  fetchNoteGroupList: 'NoteGroupList',
  modifyNote: 'NoteModify',
  addNoteGroup: 'NoteGroupAdd',
  deleteNoteGroup: 'NoteGroupDelete',
  modifyNoteGroup: 'NoteGroupModify',
  moveNoteToGroup: 'NoteMoveToGroup',

  ...teamCalls,
  getTeamList: 'ZyvoTeamListGet',
  addTeamGroupMember: 'ZyvoTeamGroupMemberOp',
  deleteTeamGroupMember: 'ZyvoTeamGroupMemberOp',
  fetchTeamDirListBasicInfo: 'ZyvoTeamDirBasicInfoBatchGet',
};
