/*
 * Holds the tables from which tests draw the requests that they send in several people's names. A
 * command's name goes to `askBy`, which builds the request's fields from what is known; a value of
 * `pagesThatTell` goes to `openPage`, which splits it at its space and puts known values in place
 * of each run of four or more capitals. So `GET /disk/folder/FOLDER` needs a known value named
 * `FOLDER`, and without one the path ends in the word `undefined`. The lists are written as plain
 * text and cut into words once, when the module loads.
 */
import type { CommandName } from '@protocol';

/** Where the items lie that a request is about. */
export type PlaceName = 'drive' | 'team' | 'group' | 'safebox';

/*
 * Every road of the service has a line in one of these lists. Those that tell of an item do so to its
 * owner, by what stands here: so the same request would tell others, too, if they were let.
 */

export const commandsThatTell: Record<PlaceName, CommandName[]> = {
  drive: commands(`
    ClipBoardTrans ClipBoardView DiskDirBatchList DiskDirQuery DiskFileBatchDownload DiskFileBatchQuery
    DiskFileCloudPlay DiskFileDocDownloadAbs DiskFilePackageDownload DiskFileUpload DiskRecycleList
    FilePreviewCompressedFileListGet FilePreviewCompressedFileProgressQuery FilePreviewDocPreview
    FileSearchbyKeyWord GetRecentFeedDayDetail GetRecentFeedDayList LibDirPathGet LibGetDirDetail
    LibGetPicGroup LibNewPageListGet NoteDetail NotePageListGet NoteRecycleGet PageGetRecentFeedDetail
    ZyvoDocGetDocKey ZyvoInboxAdd ZyvoInboxInfoGet ZyvoShareAddV2 ZyvoShareBatchDownload
    ZyvoShareCompressedFileListGet ZyvoShareCompressedFileProgressQuery ZyvoShareDirList ZyvoShareList
    ZyvoSharePartDownload ZyvoShareView
  `),
  team: commands(`
    ZyvoPageGetDirRecordList ZyvoPageGetRecordDetailList ZyvoPageGetRecordList ZyvoTeamDirList
    ZyvoTeamFileBatchDownload ZyvoTeamFileDocDownloadAbs ZyvoTeamFilePackageDownload ZyvoTeamLogList
    ZyvoTeamRecycleList
  `),
  group: commands(`
    ShareDirAllList ShareDirDirList ShareDirFileAbs ShareDirFileBatchDownload ShareDirFileUpload
    ShareDirPkgDownload
  `),
  safebox: commands(`
    SafeBoxDirBatchList SafeBoxDirPathGet SafeBoxFileBatchDownload SafeBoxFileDocPreview
    SafeBoxFilePackDownload
  `),
};

/**
 * What counts here is what the answer tells, not what the command does: `SafeBoxMoveOut` moves
 * items out of a safebox and is still silent. The list is flat, without the places of the record
 * above, because no item has to be at hand for these. A command whose answer begins to tell of an
 * item has to move from here to the list of the place where such items lie.
 */
export const silentCommands = commands(`
  BatchDelRecentFeedItem CloudConfigGet CloudConfigSet DiskConfigGet DiskDirAttrModify DiskDirCreate
  DiskDirFileBatchCopy DiskDirFileBatchDelete DiskDirFileBatchDeleteEx DiskDirFileBatchMove DiskFileRename
  DiskRecycleClear DiskRecycleDirFileBatchRestore DiskRecycleDirFileClear DiskTempFileBatchDelete
  DiskUserConfigGet DiskUserInfoGet FilePreviewCompressedFileDecompress
  FilePreviewCompressedFileDecompressCancel FileSearchTipsList KeshmailGetAddrList KeshmailSendMail
  LibBatchMovePicToGroup LibCreatePicGroup LibDeletePicGroup LibModPicGroup LibSetGroupCover NoteAdd
  NoteDelete NoteGroupAdd NoteGroupDelete NoteGroupList NoteGroupModify NoteInfoRefresh NoteModify
  NoteMoveToGroup NotePreUpload NoteRecycleClear NoteRecycleRestore OdAddBtTask OdAddBtTorrentFile
  OdAddUrlTask OdContinueTask OdDelTaskItem OdGetTaskList PdfConvertOffice PdfConvertProgress
  PdfConvertTerminate PwdAdd PwdDelete PwdModify PwdVerify RelqLogin SafeBoxCheckStatus
  SafeBoxCheckVerifyCode SafeBoxDirAttrModify SafeBoxDirCreate SafeBoxDirFileBatchDel
  SafeBoxDirFileBatchMove SafeBoxFileRename SafeBoxGetSafeQuestion SafeBoxGetSafeStrategy SafeBoxMoveIn
  SafeBoxMoveOut SafeBoxPasswordMod SafeBoxPasswordSet SafeBoxPasswordVerify SafeBoxPublicKeyGet
  SafeBoxRefreshToken SafeBoxSendVerifyCode SafeBoxSetSafeStrategy SafeBoxVerifySafeQuestion
  ShareDirDirCreate ShareDirDirDelete ShareDirDirFileBatchDelete ShareDirDirFileCopyFromZyvo
  ShareDirDirFileCopyToZyvo ShareDirDirLeave ShareDirDirModify ShareDirFileModify ShareDirSubDirCreate
  TlGetUid TlLoginTicketGet ZyvoActCloseYellowBar ZyvoActGetNotion ZyvoActHotShareList ZyvoDelNoticeItem
  ZyvoDocNewEx ZyvoGetUnreadNoticeCount ZyvoInboxAccessPolicySet ZyvoPageGetNoticeList ZyvoProcessNoticeItem
  ZyvoShareDelete ZyvoShareGetRecord ZyvoShareModify ZyvoSharePartSaveData ZyvoSharePwdCreate
  ZyvoSharePwdDelete ZyvoSharePwdModify ZyvoShareSaveProgressQuery ZyvoShareTraceInfoList
  ZyvoTeamDirAttrModify ZyvoTeamDirBasicInfoBatchGet ZyvoTeamDirCreate ZyvoTeamDirFileBatchDeleteEx
  ZyvoTeamDirFileCopyFromZyvo ZyvoTeamDirUserBatchOp ZyvoTeamDirUserList ZyvoTeamFileRename
  ZyvoTeamGroupMemberOp ZyvoTeamGroupModify ZyvoTeamListGet ZyvoTeamMemberGroupAdd ZyvoTeamMemberGroupDel
  ZyvoTeamModifyTeam ZyvoTeamRecycleClear ZyvoTeamRecycleDirFileClear ZyvoTeamTeamDataGet ZyvoTeamUserAdd
  ZyvoTeamUserAndGroupGet ZyvoTeamUserBatchDelete ZyvoTeamUserInvite ZyvoTeamUserInviteModify
  ZyvoTeamUserModify ZyvoTeamVerifyCodeCheck ZyvoTeamVerifyCodeSend
`);

/** Words in capitals stand for what a visitor knows; a `FORM` announces a file by its digest. */
export const pagesThatTell: Record<string, string> = {
  '/upload': 'POST /upload?check_key=UPLOAD&uin=OWNER',
  '/download': 'GET /download?key=ADDRESS',
  '/play': 'GET /play?key=ADDRESS',
  '/package': 'GET /package?key=PACKAGE',
  '/thumb/**': 'GET /thumb/PICTURE',
  'GET /zyvo_previewer.html': 'GET /zyvo_previewer.html?content&key=ADDRESS',
  'GET /compress_file_previewer.html': 'GET /compress_file_previewer.html?key=ARCHIVE',
  'GET /inbox/*': 'GET /inbox/INBOX',
  'GET /s/*': 'GET /s/LINK',
  'POST /s/*': 'POST /s/LINK',
  '/**': 'GET /LINK',
  'GET /trans': 'GET /trans?fileId=FILE',
  'POST /trans': 'POST /trans?fileId=FILE&content',
  'GET /office': 'GET /office?fid=FILE',
  'POST /office': 'POST /office?fid=FILE&content',
  'GET /appeal/my_appeal': 'GET /appeal/my_appeal',
  'POST /appeal/my_appeal': 'POST /appeal/my_appeal',
  'GET /disk': 'GET /disk',
  'POST /disk': 'POST /disk',
  'GET /disk/folder/*': 'GET /disk/folder/FOLDER',
  'POST /disk/folder/*': 'POST /disk/folder/FOLDER',
  'GET /disk/file/*': 'GET /disk/file/FILE',
  'POST /disk/file/*': 'POST /disk/file/FILE',
  'GET /disk/cleardir': 'GET /disk/cleardir',
  '/vantorup_v2/zyvo': 'FORM /vantorup_v2/zyvo?cmd=247120',
  '/upload_test/zyvo': 'FORM /upload_test/zyvo?cmd=247120',
};

/**
 * Entries are written like the keys of `pagesThatTell`: a bare path, or a method, a space and a
 * path. They keep their `*` and have no words to fill in, so they are patterns of roads and not
 * lines for `openPage`. A path may be silent by one method only: `GET /disk/cleardir` tells, and
 * `POST /disk/cleardir` stands here. The last entry is written out whole, since `wordsOf` would
 * cut it at its space into two.
 */
export const silentPages = [
  ...wordsOf(`
    /account/* /command/* /contents /diffsync/ /forget_pictures /mv_tls_gate=** /notepic/*
    /vantor_report/zyvo
  `),
  ...wordsOf(`
    / /2019-announcement-1.html /appeal /appeal/service_agreement /browser /browser.html
    /callback/kesh_login_ok /callback/tl_login_ok /cgi-bin/xlogin /create /download.html /favicon.ico
    /fcg-bin/fcg_get_multiple_strategy /fcg-bin/fcg_get_strategy /fcg-bin/fcg_report /feedback
    /feedback.html /icon/* /invite/* /login /newcgi/tolli_refresh.fcg /newcgi/web_tl_login.fcg /notice/*
    /open_client /php/phpqrcode/qrcode.php /privacy.html /product/zyvo.html /promotion/* /register
    /share/kesh /share/keshnook /support /team/made/* /team/new /update/ /update/* /update/feed/* /viewer/**
    /vip_frozen /xy.html /zvclient_jump
  `).map((path) => `GET ${path}`),
  ...wordsOf(`
    / /appeal /cgi-bin/xlogin /create /disk/cleardir /feedback.html /inbox/* /invite/* /login
    /newcgi/web_tl_login.fcg /pic_uploader.fcg /product/16980 /promly/GetAds /promly/UserActionReport
    /proxy/domain/** /register /team/new /vip_frozen /zvclient_jump
  `).map((path) => `POST ${path}`),
  'PUT /piece/*',
];

/**
 * This has to stay a function declaration, as does `wordsOf`: the constants above call it while
 * the module loads, and an arrow function in a `const` down here would not be initialised by then.
 */
function commands(text: string): CommandName[] {
  // The cast takes any word for a command, so the compiler doesn't notice a misspelt name. It
  // would show only when a test sends it, as `askBy` finds neither a number nor fields for such a
  // name.
  return wordsOf(text) as CommandName[];
}

/**
 * Line breaks and indentation part words just as single spaces do, so the lists can be wrapped
 * anew without changing what they hold.
 */
function wordsOf(text: string): string[] {
  // Without `trim`, the line break after the opening backtick would yield an empty first word, and
  // with the `GET` prefix even an entry `GET ` without a path. Text of nothing but blanks still
  // gives one empty word, not an empty list.
  return text.trim().split(/\s+/);
}
