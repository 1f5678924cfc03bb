// Made from the .proto files by `npm run protocol`.
import type { CommandNature } from '../natures';

/** The number of every command by its name. */
export const commandNumbers = {
  DiskUserInfoGet: 2201,
  DiskFileBatchQuery: 2206,
  DiskDirBatchList: 2209,
  DiskDirQuery: 2210,
  DiskFileBatchDownload: 2402,
  DiskFilePackageDownload: 2403,
  DiskFileDocDownloadAbs: 2414,
  DiskTempFileBatchDelete: 2508,
  DiskDirFileBatchDeleteEx: 2509,
  DiskDirCreate: 2614,
  DiskRecycleClear: 2703,
  PwdAdd: 11002,
  PwdDelete: 11003,
  PwdModify: 11004,
  PwdVerify: 11005,
  ZyvoShareView: 12002,
  ZyvoSharePartDownload: 12023,
  ZyvoShareBatchDownload: 12024,
  ZyvoSharePartSaveData: 12025,
  ZyvoShareSaveProgressQuery: 12026,
  ZyvoShareDirList: 12031,
  ZyvoShareAddV2: 12100,
  ZyvoShareCompressedFileListGet: 12112,
  ZyvoShareCompressedFileProgressQuery: 12114,
  ZyvoShareGetRecord: 12127,
  ClipBoardTrans: 13010,
  ClipBoardView: 13020,
  NoteAdd: 14001,
  NoteDelete: 14002,
  NoteModify: 14003,
  NoteDetail: 14005,
  NotePreUpload: 14007,
  NoteRecycleGet: 14016,
  NoteRecycleRestore: 14017,
  NoteRecycleClear: 14018,
  NoteInfoRefresh: 14028,
  NotePageListGet: 14031,
  ZyvoActHotShareList: 17028,
  ZyvoActGetNotion: 17081,
  ZyvoActCloseYellowBar: 17082,
  LibNewPageListGet: 26116,
  LibGetPicGroup: 26121,
  LibCreatePicGroup: 26122,
  LibModPicGroup: 26123,
  LibDeletePicGroup: 26124,
  LibSetGroupCover: 26127,
  LibDirPathGet: 26150,
  LibBatchMovePicToGroup: 26201,
  LibGetDirDetail: 26361,
  PageGetRecentFeedDetail: 27002,
  GetRecentFeedDayList: 27004,
  GetRecentFeedDayDetail: 27005,
  BatchDelRecentFeedItem: 27070,
  OdAddBtTorrentFile: 28209,
  OdAddBtTask: 28210,
  OdAddUrlTask: 28211,
  OdGetTaskList: 28220,
  OdDelTaskItem: 28221,
  OdContinueTask: 28230,
  SafeBoxGetSafeQuestion: 28400,
  SafeBoxVerifySafeQuestion: 28401,
  SafeBoxPasswordSet: 28403,
  SafeBoxPasswordMod: 28404,
  SafeBoxPasswordVerify: 28405,
  SafeBoxCheckStatus: 28406,
  SafeBoxRefreshToken: 28407,
  SafeBoxPublicKeyGet: 28408,
  SafeBoxFileBatchDownload: 28420,
  SafeBoxFilePackDownload: 28421,
  SafeBoxFileDocPreview: 28422,
  SafeBoxDirFileBatchDel: 28425,
  SafeBoxFileRename: 28430,
  SafeBoxDirAttrModify: 28432,
  SafeBoxDirFileBatchMove: 28433,
  SafeBoxDirPathGet: 28443,
  SafeBoxMoveIn: 28450,
  SafeBoxMoveOut: 28451,
  SafeBoxCheckVerifyCode: 28459,
  SafeBoxSendVerifyCode: 28460,
  SafeBoxGetSafeStrategy: 28461,
  SafeBoxSetSafeStrategy: 28462,
  DiskConfigGet: 207000,
  CloudConfigGet: 207001,
  CloudConfigSet: 207002,
  ZyvoDocNewEx: 217209,
  ZyvoDocGetDocKey: 217210,
  PdfConvertOffice: 217400,
  PdfConvertProgress: 217401,
  PdfConvertTerminate: 217403,
  KeshmailGetAddrList: 223001,
  KeshmailSendMail: 223002,
  TlGetUid: 243150,
  ShareDirDirCreate: 245200,
  ShareDirDirModify: 245201,
  ShareDirDirDelete: 245202,
  ShareDirDirLeave: 245204,
  ShareDirDirList: 245205,
  ShareDirSubDirCreate: 245207,
  ShareDirFileUpload: 245220,
  ShareDirDirFileBatchDelete: 245221,
  ShareDirFileBatchDownload: 245227,
  ShareDirFileModify: 245228,
  ShareDirDirFileCopyFromZyvo: 245230,
  ShareDirDirFileCopyToZyvo: 245231,
  ShareDirFileAbs: 245232,
  ShareDirPkgDownload: 245238,
  ShareDirAllList: 245260,
  ZyvoTeamLogList: 249801,
  ZyvoTeamDirList: 252208,
  ZyvoTeamFileBatchDownload: 252402,
  ZyvoTeamFilePackageDownload: 252403,
  ZyvoTeamFileDocDownloadAbs: 252414,
  ZyvoTeamDirFileBatchDeleteEx: 252509,
  ZyvoTeamFileRename: 252605,
  ZyvoTeamDirCreate: 252614,
  ZyvoTeamDirAttrModify: 252615,
  ZyvoTeamRecycleList: 252702,
  ZyvoTeamRecycleClear: 252703,
  ZyvoTeamRecycleDirFileClear: 252710,
  ZyvoInboxAdd: 254301,
  ZyvoInboxInfoGet: 254303,
  ZyvoInboxAccessPolicySet: 254320,
  FilePreviewDocPreview: 254401,
  FilePreviewCompressedFileListGet: 254410,
  FilePreviewCompressedFileDecompress: 254411,
  FilePreviewCompressedFileDecompressCancel: 254412,
  FilePreviewCompressedFileProgressQuery: 254420,
  DiskDirAttrModify: 300001,
  DiskDirFileBatchCopy: 300002,
  DiskDirFileBatchDelete: 300003,
  DiskDirFileBatchMove: 300004,
  DiskFileCloudPlay: 300005,
  DiskFileRename: 300006,
  DiskFileUpload: 300007,
  DiskRecycleDirFileBatchRestore: 300008,
  DiskRecycleDirFileClear: 300009,
  DiskRecycleList: 300010,
  DiskUserConfigGet: 300011,
  FileSearchbyKeyWord: 300012,
  FileSearchTipsList: 300013,
  NoteGroupAdd: 300014,
  NoteGroupDelete: 300015,
  NoteGroupList: 300016,
  NoteGroupModify: 300017,
  NoteMoveToGroup: 300018,
  RelqLogin: 300019,
  SafeBoxDirBatchList: 300020,
  SafeBoxDirCreate: 300021,
  TlLoginTicketGet: 300022,
  ZyvoDelNoticeItem: 300023,
  ZyvoGetUnreadNoticeCount: 300024,
  ZyvoPageGetDirRecordList: 300025,
  ZyvoPageGetNoticeList: 300026,
  ZyvoPageGetRecordDetailList: 300027,
  ZyvoPageGetRecordList: 300028,
  ZyvoProcessNoticeItem: 300029,
  ZyvoShareDelete: 300030,
  ZyvoShareList: 300031,
  ZyvoShareModify: 300032,
  ZyvoSharePwdCreate: 300033,
  ZyvoSharePwdDelete: 300034,
  ZyvoSharePwdModify: 300035,
  ZyvoShareTraceInfoList: 300036,
  ZyvoTeamDirBasicInfoBatchGet: 300037,
  ZyvoTeamDirFileCopyFromZyvo: 300038,
  ZyvoTeamDirUserBatchOp: 300039,
  ZyvoTeamDirUserList: 300040,
  ZyvoTeamGroupMemberOp: 300041,
  ZyvoTeamGroupModify: 300042,
  ZyvoTeamListGet: 300043,
  ZyvoTeamMemberGroupAdd: 300044,
  ZyvoTeamMemberGroupDel: 300045,
  ZyvoTeamModifyTeam: 300046,
  ZyvoTeamTeamDataGet: 300047,
  ZyvoTeamUserAdd: 300048,
  ZyvoTeamUserAndGroupGet: 300049,
  ZyvoTeamUserBatchDelete: 300050,
  ZyvoTeamUserInvite: 300051,
  ZyvoTeamUserInviteModify: 300052,
  ZyvoTeamUserModify: 300053,
  ZyvoTeamVerifyCodeCheck: 300054,
  ZyvoTeamVerifyCodeSend: 300055,
} as const;

/** What every command does. */
export const commandNatures = {
  DiskUserInfoGet: {"does":"reads","unseen":true,"at_start":true},
  DiskFileBatchQuery: {"does":"reads"},
  DiskDirBatchList: {"does":"reads"},
  DiskDirQuery: {"does":"reads"},
  DiskFileBatchDownload: {"does":"reads"},
  DiskFilePackageDownload: {"does":"reads"},
  DiskFileDocDownloadAbs: {"does":"reads"},
  DiskTempFileBatchDelete: {"does":"changes"},
  DiskDirFileBatchDeleteEx: {"does":"changes"},
  DiskDirCreate: {"does":"saves"},
  DiskRecycleClear: {"does":"changes"},
  PwdAdd: {"does":"saves"},
  PwdDelete: {"does":"changes"},
  PwdModify: {"does":"changes"},
  PwdVerify: {"does":"saves"},
  ZyvoShareView: {"does":"reads"},
  ZyvoSharePartDownload: {"does":"reads"},
  ZyvoShareBatchDownload: {"does":"reads"},
  ZyvoSharePartSaveData: {"does":"adds","changes_folders":true},
  ZyvoShareSaveProgressQuery: {"does":"reads"},
  ZyvoShareDirList: {"does":"reads"},
  ZyvoShareAddV2: {"does":"adds"},
  ZyvoShareCompressedFileListGet: {"does":"reads"},
  ZyvoShareCompressedFileProgressQuery: {"does":"reads"},
  ZyvoShareGetRecord: {"does":"reads"},
  ClipBoardTrans: {"does":"saves"},
  ClipBoardView: {"does":"reads"},
  NoteAdd: {"does":"saves"},
  NoteDelete: {"does":"changes"},
  NoteModify: {"does":"saves"},
  NoteDetail: {"does":"reads"},
  NotePreUpload: {"does":"saves"},
  NoteRecycleGet: {"does":"reads","unseen":true},
  NoteRecycleRestore: {"does":"saves"},
  NoteRecycleClear: {"does":"changes"},
  NoteInfoRefresh: {"does":"saves","unseen":true},
  NotePageListGet: {"does":"reads","unseen":true},
  ZyvoActHotShareList: {"does":"reads"},
  ZyvoActGetNotion: {"does":"reads"},
  ZyvoActCloseYellowBar: {"does":"saves","unseen":true},
  LibNewPageListGet: {"does":"reads"},
  LibGetPicGroup: {"does":"reads"},
  LibCreatePicGroup: {"does":"saves"},
  LibModPicGroup: {"does":"changes"},
  LibDeletePicGroup: {"does":"changes"},
  LibSetGroupCover: {"does":"saves"},
  LibDirPathGet: {"does":"reads"},
  LibBatchMovePicToGroup: {"does":"changes"},
  LibGetDirDetail: {"does":"reads"},
  PageGetRecentFeedDetail: {"does":"reads"},
  GetRecentFeedDayList: {"does":"reads"},
  GetRecentFeedDayDetail: {"does":"reads"},
  BatchDelRecentFeedItem: {"does":"changes"},
  OdAddBtTorrentFile: {"does":"reads"},
  OdAddBtTask: {"does":"adds"},
  OdAddUrlTask: {"does":"adds"},
  OdGetTaskList: {"does":"reads","unseen":true,"at_start":true},
  OdDelTaskItem: {"does":"changes","unseen":true},
  OdContinueTask: {"does":"saves","unseen":true},
  SafeBoxGetSafeQuestion: {"does":"reads"},
  SafeBoxVerifySafeQuestion: {"does":"saves"},
  SafeBoxPasswordSet: {"does":"changes"},
  SafeBoxPasswordMod: {"does":"changes"},
  SafeBoxPasswordVerify: {"does":"saves"},
  SafeBoxCheckStatus: {"does":"reads","at_start":true},
  SafeBoxRefreshToken: {"does":"reads"},
  SafeBoxPublicKeyGet: {"does":"reads","unseen":true,"at_start":true},
  SafeBoxFileBatchDownload: {"does":"reads"},
  SafeBoxFilePackDownload: {"does":"reads"},
  SafeBoxFileDocPreview: {"does":"reads"},
  SafeBoxDirFileBatchDel: {"does":"changes"},
  SafeBoxFileRename: {"does":"changes"},
  SafeBoxDirAttrModify: {"does":"changes"},
  SafeBoxDirFileBatchMove: {"does":"changes"},
  SafeBoxDirPathGet: {"does":"reads"},
  SafeBoxMoveIn: {"does":"takes","changes_folders":true},
  SafeBoxMoveOut: {"does":"takes","changes_folders":true},
  SafeBoxCheckVerifyCode: {"does":"saves"},
  SafeBoxSendVerifyCode: {"does":"saves"},
  SafeBoxGetSafeStrategy: {"does":"reads"},
  SafeBoxSetSafeStrategy: {"does":"saves"},
  DiskConfigGet: {"does":"reads"},
  CloudConfigGet: {"does":"reads","at_start":true},
  CloudConfigSet: {"does":"saves","unseen":true},
  ZyvoDocNewEx: {"does":"adds","changes_folders":true},
  ZyvoDocGetDocKey: {"does":"saves"},
  PdfConvertOffice: {"does":"adds"},
  PdfConvertProgress: {"does":"reads"},
  PdfConvertTerminate: {"does":"changes","changes_folders":true,"unseen":true},
  KeshmailGetAddrList: {"does":"reads","unseen":true},
  KeshmailSendMail: {"does":"adds"},
  TlGetUid: {"does":"reads"},
  ShareDirDirCreate: {"does":"adds"},
  ShareDirDirModify: {"does":"changes"},
  ShareDirDirDelete: {"does":"changes"},
  ShareDirDirLeave: {"does":"changes"},
  ShareDirDirList: {"does":"reads"},
  ShareDirSubDirCreate: {"does":"saves"},
  ShareDirFileUpload: {"does":"saves"},
  ShareDirDirFileBatchDelete: {"does":"changes"},
  ShareDirFileBatchDownload: {"does":"reads"},
  ShareDirFileModify: {"does":"changes"},
  ShareDirDirFileCopyFromZyvo: {"does":"copies"},
  ShareDirDirFileCopyToZyvo: {"does":"copies","changes_folders":true},
  ShareDirFileAbs: {"does":"reads"},
  ShareDirPkgDownload: {"does":"reads"},
  ShareDirAllList: {"does":"reads"},
  ZyvoTeamLogList: {"does":"reads"},
  ZyvoTeamDirList: {"does":"reads"},
  ZyvoTeamFileBatchDownload: {"does":"reads"},
  ZyvoTeamFilePackageDownload: {"does":"reads"},
  ZyvoTeamFileDocDownloadAbs: {"does":"reads"},
  ZyvoTeamDirFileBatchDeleteEx: {"does":"changes","changes_folders":true},
  ZyvoTeamFileRename: {"does":"changes","changes_folders":true},
  ZyvoTeamDirCreate: {"does":"saves","changes_folders":true},
  ZyvoTeamDirAttrModify: {"does":"changes","changes_folders":true},
  ZyvoTeamRecycleList: {"does":"reads"},
  ZyvoTeamRecycleClear: {"does":"changes"},
  ZyvoTeamRecycleDirFileClear: {"does":"takes"},
  ZyvoInboxAdd: {"does":"saves"},
  ZyvoInboxInfoGet: {"does":"reads"},
  ZyvoInboxAccessPolicySet: {"does":"changes"},
  FilePreviewDocPreview: {"does":"reads"},
  FilePreviewCompressedFileListGet: {"does":"reads"},
  FilePreviewCompressedFileDecompress: {"does":"adds"},
  FilePreviewCompressedFileDecompressCancel: {"does":"changes","unseen":true},
  FilePreviewCompressedFileProgressQuery: {"does":"reads"},
  DiskDirAttrModify: {"does":"changes"},
  DiskDirFileBatchCopy: {"does":"copies","changes_folders":true},
  DiskDirFileBatchDelete: {"does":"changes"},
  DiskDirFileBatchMove: {"does":"changes"},
  DiskFileCloudPlay: {"does":"reads"},
  DiskFileRename: {"does":"changes"},
  DiskFileUpload: {"does":"saves"},
  DiskRecycleDirFileBatchRestore: {"does":"adds","changes_folders":true},
  DiskRecycleDirFileClear: {"does":"takes"},
  DiskRecycleList: {"does":"reads"},
  DiskUserConfigGet: {"does":"reads","unseen":true},
  FileSearchbyKeyWord: {"does":"reads"},
  FileSearchTipsList: {"does":"reads","unseen":true},
  NoteGroupAdd: {"does":"saves"},
  NoteGroupDelete: {"does":"changes"},
  NoteGroupList: {"does":"reads"},
  NoteGroupModify: {"does":"changes"},
  NoteMoveToGroup: {"does":"changes"},
  RelqLogin: {"does":"reads"},
  SafeBoxDirBatchList: {"does":"reads"},
  SafeBoxDirCreate: {"does":"saves"},
  TlLoginTicketGet: {"does":"reads"},
  ZyvoDelNoticeItem: {"does":"changes"},
  ZyvoGetUnreadNoticeCount: {"does":"reads","unseen":true},
  ZyvoPageGetDirRecordList: {"does":"reads"},
  ZyvoPageGetNoticeList: {"does":"reads"},
  ZyvoPageGetRecordDetailList: {"does":"reads"},
  ZyvoPageGetRecordList: {"does":"reads"},
  ZyvoProcessNoticeItem: {"does":"saves"},
  ZyvoShareDelete: {"does":"changes"},
  ZyvoShareList: {"does":"reads"},
  ZyvoShareModify: {"does":"changes"},
  ZyvoSharePwdCreate: {"does":"changes"},
  ZyvoSharePwdDelete: {"does":"changes"},
  ZyvoSharePwdModify: {"does":"changes"},
  ZyvoShareTraceInfoList: {"does":"reads"},
  ZyvoTeamDirBasicInfoBatchGet: {"does":"reads"},
  ZyvoTeamDirFileCopyFromZyvo: {"does":"copies","changes_folders":true},
  ZyvoTeamDirUserBatchOp: {"does":"changes"},
  ZyvoTeamDirUserList: {"does":"reads"},
  ZyvoTeamGroupMemberOp: {"does":"changes"},
  ZyvoTeamGroupModify: {"does":"changes"},
  ZyvoTeamListGet: {"does":"reads","unseen":true},
  ZyvoTeamMemberGroupAdd: {"does":"saves"},
  ZyvoTeamMemberGroupDel: {"does":"changes"},
  ZyvoTeamModifyTeam: {"does":"changes"},
  ZyvoTeamTeamDataGet: {"does":"reads","unseen":true},
  ZyvoTeamUserAdd: {"does":"saves"},
  ZyvoTeamUserAndGroupGet: {"does":"reads","unseen":true},
  ZyvoTeamUserBatchDelete: {"does":"changes"},
  ZyvoTeamUserInvite: {"does":"adds"},
  ZyvoTeamUserInviteModify: {"does":"changes"},
  ZyvoTeamUserModify: {"does":"changes"},
  ZyvoTeamVerifyCodeCheck: {"does":"saves"},
  ZyvoTeamVerifyCodeSend: {"does":"saves"},
} as const satisfies Record<keyof typeof commandNumbers, CommandNature>;

/** Request and answer of every command. */
export interface CommandMessages {
  /**
   * The key links a command to its number and nature above: here 2201, which reads, is unseen and
   * runs at_start. CommandMessages['DiskUserInfoGet']['answer'] gives the answer type, so code
   * that is generic over the command name gets both types from one key. A change made here by hand
   * is lost when the protocol is generated again.
   */
  DiskUserInfoGet: { request: DiskUserInfoGetMsgReq; answer: DiskUserInfoGetMsgRsp };
  DiskFileBatchQuery: { request: DiskFileBatchQueryMsgReq; answer: DiskFileBatchQueryMsgRsp };
  DiskDirBatchList: { request: DiskDirBatchListMsgReq; answer: DiskDirBatchListMsgRsp };
  DiskDirQuery: { request: DiskDirQueryMsgReq; answer: DiskDirQueryMsgRsp };
  DiskFileBatchDownload: { request: DiskFileBatchDownloadMsgReq; answer: DiskFileBatchDownloadMsgRsp };
  DiskFilePackageDownload: { request: DiskFilePackageDownloadMsgReq; answer: DiskFilePackageDownloadMsgRsp };
  DiskFileDocDownloadAbs: { request: DiskFileDocDownloadAbsMsgReq; answer: DiskFileDocDownloadAbsMsgRsp };
  DiskTempFileBatchDelete: { request: DiskTempFileBatchDeleteMsgReq; answer: DiskTempFileBatchDeleteMsgRsp };
  DiskDirFileBatchDeleteEx: { request: DiskDirFileBatchDeleteExMsgReq; answer: DiskDirFileBatchDeleteExMsgRsp };
  DiskDirCreate: { request: DiskDirCreateMsgReq; answer: DiskDirCreateMsgRsp };
  DiskRecycleClear: { request: DiskRecycleClearMsgReq; answer: DiskRecycleClearMsgRsp };
  PwdAdd: { request: PwdAddMsgReq; answer: PwdAddMsgRsp };
  PwdDelete: { request: PwdDeleteMsgReq; answer: PwdDeleteMsgRsp };
  PwdModify: { request: PwdModifyMsgReq; answer: PwdModifyMsgRsp };
  /**
   * Its nature is "saves", not "reads", although the request only hands over a digest and a flag.
   * Take the nature from commandNatures and not from the verb in the name.
   */
  PwdVerify: { request: PwdVerifyMsgReq; answer: PwdVerifyMsgRsp };
  ZyvoShareView: { request: ZyvoShareViewMsgReq; answer: ZyvoShareViewMsgRsp };
  ZyvoSharePartDownload: { request: ZyvoSharePartDownloadMsgReq; answer: ZyvoSharePartDownloadMsgRsp };
  ZyvoShareBatchDownload: { request: ZyvoShareBatchDownloadMsgReq; answer: ZyvoShareBatchDownloadMsgRsp };
  /**
   * The answer brings a save_session_key and no item results. ZyvoShareSaveProgressQuery takes
   * that key and answers with a status, so the two commands work as a pair. The first one "adds"
   * and has changes_folders set, the second one "reads".
   */
  ZyvoSharePartSaveData: { request: ZyvoSharePartSaveDataMsgReq; answer: ZyvoSharePartSaveDataMsgRsp };
  ZyvoShareSaveProgressQuery: { request: ZyvoShareSaveProgressQueryMsgReq; answer: ZyvoShareSaveProgressQueryMsgRsp };
  ZyvoShareDirList: { request: ZyvoShareDirListMsgReq; answer: ZyvoShareDirListMsgRsp };
  ZyvoShareAddV2: { request: ZyvoShareAddV2MsgReq; answer: ZyvoShareAddV2MsgRsp };
  ZyvoShareCompressedFileListGet: { request: ZyvoShareCompressedFileListGetMsgReq; answer: ZyvoShareCompressedFileListGetMsgRsp };
  ZyvoShareCompressedFileProgressQuery: { request: ZyvoShareCompressedFileProgressQueryMsgReq; answer: ZyvoShareCompressedFileProgressQueryMsgRsp };
  ZyvoShareGetRecord: { request: ZyvoShareGetRecordMsgReq; answer: ZyvoShareGetRecordMsgRsp };
  /**
   * The answer's trans_key is what ClipBoardView asks for, so the lists sent here can be fetched
   * there by the key alone.
   */
  ClipBoardTrans: { request: ClipBoardTransMsgReq; answer: ClipBoardTransMsgRsp };
  ClipBoardView: { request: ClipBoardViewMsgReq; answer: ClipBoardViewMsgRsp };
  NoteAdd: { request: NoteAddMsgReq; answer: NoteAddMsgRsp };
  NoteDelete: { request: NoteDeleteMsgReq; answer: NoteDeleteMsgRsp };
  NoteModify: { request: NoteModifyMsgReq; answer: NoteModifyMsgRsp };
  NoteDetail: { request: NoteDetailMsgReq; answer: NoteDetailMsgRsp };
  NotePreUpload: { request: NotePreUploadMsgReq; answer: NotePreUploadMsgRsp };
  NoteRecycleGet: { request: NoteRecycleGetMsgReq; answer: NoteRecycleGetMsgRsp };
  NoteRecycleRestore: { request: NoteRecycleRestoreMsgReq; answer: NoteRecycleRestoreMsgRsp };
  NoteRecycleClear: { request: NoteRecycleClearMsgReq; answer: NoteRecycleClearMsgRsp };
  NoteInfoRefresh: { request: NoteInfoRefreshMsgReq; answer: NoteInfoRefreshMsgRsp };
  NotePageListGet: { request: NotePageListGetMsgReq; answer: NotePageListGetMsgRsp };
  ZyvoActHotShareList: { request: ZyvoActHotShareListMsgReq; answer: ZyvoActHotShareListMsgRsp };
  ZyvoActGetNotion: { request: ZyvoActGetNotionMsgReq; answer: ZyvoActGetNotionMsgRsp };
  ZyvoActCloseYellowBar: { request: ZyvoActCloseYellowBarMsgReq; answer: ZyvoActCloseYellowBarMsgRsp };
  LibNewPageListGet: { request: LibNewPageListGetMsgReq; answer: LibNewPageListGetMsgRsp };
  LibGetPicGroup: { request: LibGetPicGroupMsgReq; answer: LibGetPicGroupMsgRsp };
  LibCreatePicGroup: { request: LibCreatePicGroupMsgReq; answer: LibCreatePicGroupMsgRsp };
  LibModPicGroup: { request: LibModPicGroupMsgReq; answer: LibModPicGroupMsgRsp };
  LibDeletePicGroup: { request: LibDeletePicGroupMsgReq; answer: LibDeletePicGroupMsgRsp };
  LibSetGroupCover: { request: LibSetGroupCoverMsgReq; answer: LibSetGroupCoverMsgRsp };
  LibDirPathGet: { request: LibDirPathGetMsgReq; answer: LibDirPathGetMsgRsp };
  LibBatchMovePicToGroup: { request: LibBatchMovePicToGroupMsgReq; answer: LibBatchMovePicToGroupMsgRsp };
  LibGetDirDetail: { request: LibGetDirDetailMsgReq; answer: LibGetDirDetailMsgRsp };
  PageGetRecentFeedDetail: { request: PageGetRecentFeedDetailMsgReq; answer: PageGetRecentFeedDetailMsgRsp };
  GetRecentFeedDayList: { request: GetRecentFeedDayListMsgReq; answer: GetRecentFeedDayListMsgRsp };
  GetRecentFeedDayDetail: { request: GetRecentFeedDayDetailMsgReq; answer: GetRecentFeedDayDetailMsgRsp };
  BatchDelRecentFeedItem: { request: BatchDelRecentFeedItemMsgReq; answer: BatchDelRecentFeedItemMsgRsp };
  /**
   * Its nature is "reads" in spite of the name: the torrent is sent and its description comes
   * back. OdAddBtTask, whose nature is "adds", then takes the torrent_hex and the files.
   */
  OdAddBtTorrentFile: { request: OdAddBtTorrentFileMsgReq; answer: OdAddBtTorrentFileMsgRsp };
  OdAddBtTask: { request: OdAddBtTaskMsgReq; answer: OdAddBtTaskMsgRsp };
  OdAddUrlTask: { request: OdAddUrlTaskMsgReq; answer: OdAddUrlTaskMsgRsp };
  OdGetTaskList: { request: OdGetTaskListMsgReq; answer: OdGetTaskListMsgRsp };
  OdDelTaskItem: { request: OdDelTaskItemMsgReq; answer: OdDelTaskItemMsgRsp };
  OdContinueTask: { request: OdContinueTaskMsgReq; answer: OdContinueTaskMsgRsp };
  SafeBoxGetSafeQuestion: { request: SafeBoxGetSafeQuestionMsgReq; answer: SafeBoxGetSafeQuestionMsgRsp };
  SafeBoxVerifySafeQuestion: { request: SafeBoxVerifySafeQuestionMsgReq; answer: SafeBoxVerifySafeQuestionMsgRsp };
  SafeBoxPasswordSet: { request: SafeBoxPasswordSetMsgReq; answer: SafeBoxPasswordSetMsgRsp };
  SafeBoxPasswordMod: { request: SafeBoxPasswordModMsgReq; answer: SafeBoxPasswordModMsgRsp };
  SafeBoxPasswordVerify: { request: SafeBoxPasswordVerifyMsgReq; answer: SafeBoxPasswordVerifyMsgRsp };
  SafeBoxCheckStatus: { request: SafeBoxCheckStatusMsgReq; answer: SafeBoxCheckStatusMsgRsp };
  SafeBoxRefreshToken: { request: SafeBoxRefreshTokenMsgReq; answer: SafeBoxRefreshTokenMsgRsp };
  SafeBoxPublicKeyGet: { request: SafeBoxPublicKeyGetMsgReq; answer: SafeBoxPublicKeyGetMsgRsp };
  SafeBoxFileBatchDownload: { request: SafeBoxFileBatchDownloadMsgReq; answer: SafeBoxFileBatchDownloadMsgRsp };
  SafeBoxFilePackDownload: { request: SafeBoxFilePackDownloadMsgReq; answer: SafeBoxFilePackDownloadMsgRsp };
  SafeBoxFileDocPreview: { request: SafeBoxFileDocPreviewMsgReq; answer: SafeBoxFileDocPreviewMsgRsp };
  SafeBoxDirFileBatchDel: { request: SafeBoxDirFileBatchDelMsgReq; answer: SafeBoxDirFileBatchDelMsgRsp };
  SafeBoxFileRename: { request: SafeBoxFileRenameMsgReq; answer: SafeBoxFileRenameMsgRsp };
  SafeBoxDirAttrModify: { request: SafeBoxDirAttrModifyMsgReq; answer: SafeBoxDirAttrModifyMsgRsp };
  SafeBoxDirFileBatchMove: { request: SafeBoxDirFileBatchMoveMsgReq; answer: SafeBoxDirFileBatchMoveMsgRsp };
  SafeBoxDirPathGet: { request: SafeBoxDirPathGetMsgReq; answer: SafeBoxDirPathGetMsgRsp };
  /**
   * Moving in and moving out both have the nature "takes" with changes_folders, yet their messages
   * differ: this request has no token and no target folder, while SafeBoxMoveOut wraps an
   * ItemMoveReq and a safe_token.
   */
  SafeBoxMoveIn: { request: SafeBoxMoveInMsgReq; answer: SafeBoxMoveInMsgRsp };
  SafeBoxMoveOut: { request: SafeBoxMoveOutMsgReq; answer: SafeBoxMoveOutMsgRsp };
  SafeBoxCheckVerifyCode: { request: SafeBoxCheckVerifyCodeMsgReq; answer: SafeBoxCheckVerifyCodeMsgRsp };
  SafeBoxSendVerifyCode: { request: SafeBoxSendVerifyCodeMsgReq; answer: SafeBoxSendVerifyCodeMsgRsp };
  SafeBoxGetSafeStrategy: { request: SafeBoxGetSafeStrategyMsgReq; answer: SafeBoxGetSafeStrategyMsgRsp };
  SafeBoxSetSafeStrategy: { request: SafeBoxSetSafeStrategyMsgReq; answer: SafeBoxSetSafeStrategyMsgRsp };
  DiskConfigGet: { request: DiskConfigGetMsgReq; answer: DiskConfigGetMsgRsp };
  CloudConfigGet: { request: CloudConfigGetMsgReq; answer: CloudConfigGetMsgRsp };
  CloudConfigSet: { request: CloudConfigSetMsgReq; answer: CloudConfigSetMsgRsp };
  ZyvoDocNewEx: { request: ZyvoDocNewExMsgReq; answer: ZyvoDocNewExMsgRsp };
  ZyvoDocGetDocKey: { request: ZyvoDocGetDocKeyMsgReq; answer: ZyvoDocGetDocKeyMsgRsp };
  /**
   * The three PdfConvert commands are joined by a task_id: this one answers with it, and
   * PdfConvertProgress and PdfConvertTerminate take it as the one field of their requests.
   */
  PdfConvertOffice: { request: PdfConvertOfficeMsgReq; answer: PdfConvertOfficeMsgRsp };
  PdfConvertProgress: { request: PdfConvertProgressMsgReq; answer: PdfConvertProgressMsgRsp };
  PdfConvertTerminate: { request: PdfConvertTerminateMsgReq; answer: PdfConvertTerminateMsgRsp };
  KeshmailGetAddrList: { request: KeshmailGetAddrListMsgReq; answer: KeshmailGetAddrListMsgRsp };
  KeshmailSendMail: { request: KeshmailSendMailMsgReq; answer: KeshmailSendMailMsgRsp };
  TlGetUid: { request: TlGetUidMsgReq; answer: TlGetUidMsgRsp };
  ShareDirDirCreate: { request: ShareDirDirCreateMsgReq; answer: ShareDirDirCreateMsgRsp };
  ShareDirDirModify: { request: ShareDirDirModifyMsgReq; answer: ShareDirDirModifyMsgRsp };
  ShareDirDirDelete: { request: ShareDirDirDeleteMsgReq; answer: ShareDirDirDeleteMsgRsp };
  ShareDirDirLeave: { request: ShareDirDirLeaveMsgReq; answer: ShareDirDirLeaveMsgRsp };
  ShareDirDirList: { request: ShareDirDirListMsgReq; answer: ShareDirDirListMsgRsp };
  ShareDirSubDirCreate: { request: ShareDirSubDirCreateMsgReq; answer: ShareDirSubDirCreateMsgRsp };
  ShareDirFileUpload: { request: ShareDirFileUploadMsgReq; answer: ShareDirFileUploadMsgRsp };
  ShareDirDirFileBatchDelete: { request: ShareDirDirFileBatchDeleteMsgReq; answer: ShareDirDirFileBatchDeleteMsgRsp };
  ShareDirFileBatchDownload: { request: ShareDirFileBatchDownloadMsgReq; answer: ShareDirFileBatchDownloadMsgRsp };
  ShareDirFileModify: { request: ShareDirFileModifyMsgReq; answer: ShareDirFileModifyMsgRsp };
  /**
   * Copying into a shared folder and copying out of one are separate commands, both with the
   * nature "copies". Only the way out, ShareDirDirFileCopyToZyvo, has changes_folders set.
   */
  ShareDirDirFileCopyFromZyvo: { request: ShareDirDirFileCopyFromZyvoMsgReq; answer: ShareDirDirFileCopyFromZyvoMsgRsp };
  ShareDirDirFileCopyToZyvo: { request: ShareDirDirFileCopyToZyvoMsgReq; answer: ShareDirDirFileCopyToZyvoMsgRsp };
  ShareDirFileAbs: { request: ShareDirFileAbsMsgReq; answer: ShareDirFileAbsMsgRsp };
  ShareDirPkgDownload: { request: ShareDirPkgDownloadMsgReq; answer: ShareDirPkgDownloadMsgRsp };
  ShareDirAllList: { request: ShareDirAllListMsgReq; answer: ShareDirAllListMsgRsp };
  ZyvoTeamLogList: { request: ZyvoTeamLogListMsgReq; answer: ZyvoTeamLogListMsgRsp };
  ZyvoTeamDirList: { request: ZyvoTeamDirListMsgReq; answer: ZyvoTeamDirListMsgRsp };
  ZyvoTeamFileBatchDownload: { request: ZyvoTeamFileBatchDownloadMsgReq; answer: ZyvoTeamFileBatchDownloadMsgRsp };
  ZyvoTeamFilePackageDownload: { request: ZyvoTeamFilePackageDownloadMsgReq; answer: ZyvoTeamFilePackageDownloadMsgRsp };
  ZyvoTeamFileDocDownloadAbs: { request: ZyvoTeamFileDocDownloadAbsMsgReq; answer: ZyvoTeamFileDocDownloadAbsMsgRsp };
  ZyvoTeamDirFileBatchDeleteEx: { request: ZyvoTeamDirFileBatchDeleteExMsgReq; answer: ZyvoTeamDirFileBatchDeleteExMsgRsp };
  ZyvoTeamFileRename: { request: ZyvoTeamFileRenameMsgReq; answer: ZyvoTeamFileRenameMsgRsp };
  ZyvoTeamDirCreate: { request: ZyvoTeamDirCreateMsgReq; answer: ZyvoTeamDirCreateMsgRsp };
  ZyvoTeamDirAttrModify: { request: ZyvoTeamDirAttrModifyMsgReq; answer: ZyvoTeamDirAttrModifyMsgRsp };
  ZyvoTeamRecycleList: { request: ZyvoTeamRecycleListMsgReq; answer: ZyvoTeamRecycleListMsgRsp };
  ZyvoTeamRecycleClear: { request: ZyvoTeamRecycleClearMsgReq; answer: ZyvoTeamRecycleClearMsgRsp };
  ZyvoTeamRecycleDirFileClear: { request: ZyvoTeamRecycleDirFileClearMsgReq; answer: ZyvoTeamRecycleDirFileClearMsgRsp };
  ZyvoInboxAdd: { request: ZyvoInboxAddMsgReq; answer: ZyvoInboxAddMsgRsp };
  ZyvoInboxInfoGet: { request: ZyvoInboxInfoGetMsgReq; answer: ZyvoInboxInfoGetMsgRsp };
  ZyvoInboxAccessPolicySet: { request: ZyvoInboxAccessPolicySetMsgReq; answer: ZyvoInboxAccessPolicySetMsgRsp };
  FilePreviewDocPreview: { request: FilePreviewDocPreviewMsgReq; answer: FilePreviewDocPreviewMsgRsp };
  FilePreviewCompressedFileListGet: { request: FilePreviewCompressedFileListGetMsgReq; answer: FilePreviewCompressedFileListGetMsgRsp };
  /**
   * The task_id of this answer feeds both the cancel command and the progress query below.
   */
  FilePreviewCompressedFileDecompress: { request: FilePreviewCompressedFileDecompressMsgReq; answer: FilePreviewCompressedFileDecompressMsgRsp };
  FilePreviewCompressedFileDecompressCancel: { request: FilePreviewCompressedFileDecompressCancelMsgReq; answer: FilePreviewCompressedFileDecompressCancelMsgRsp };
  FilePreviewCompressedFileProgressQuery: { request: FilePreviewCompressedFileProgressQueryMsgReq; answer: FilePreviewCompressedFileProgressQueryMsgRsp };
  /**
   * From this entry to the end the commands have consecutive numbers, 300001 to 300055.
   */
  DiskDirAttrModify: { request: DiskDirAttrModifyMsgReq; answer: DiskDirAttrModifyMsgRsp };
  DiskDirFileBatchCopy: { request: DiskDirFileBatchCopyMsgReq; answer: DiskDirFileBatchCopyMsgRsp };
  DiskDirFileBatchDelete: { request: DiskDirFileBatchDeleteMsgReq; answer: DiskDirFileBatchDeleteMsgRsp };
  DiskDirFileBatchMove: { request: DiskDirFileBatchMoveMsgReq; answer: DiskDirFileBatchMoveMsgRsp };
  DiskFileCloudPlay: { request: DiskFileCloudPlayMsgReq; answer: DiskFileCloudPlayMsgRsp };
  DiskFileRename: { request: DiskFileRenameMsgReq; answer: DiskFileRenameMsgRsp };
  DiskFileUpload: { request: DiskFileUploadMsgReq; answer: DiskFileUploadMsgRsp };
  DiskRecycleDirFileBatchRestore: { request: DiskRecycleDirFileBatchRestoreMsgReq; answer: DiskRecycleDirFileBatchRestoreMsgRsp };
  DiskRecycleDirFileClear: { request: DiskRecycleDirFileClearMsgReq; answer: DiskRecycleDirFileClearMsgRsp };
  DiskRecycleList: { request: DiskRecycleListMsgReq; answer: DiskRecycleListMsgRsp };
  DiskUserConfigGet: { request: DiskUserConfigGetMsgReq; answer: DiskUserConfigGetMsgRsp };
  FileSearchbyKeyWord: { request: FileSearchbyKeyWordMsgReq; answer: FileSearchbyKeyWordMsgRsp };
  FileSearchTipsList: { request: FileSearchTipsListMsgReq; answer: FileSearchTipsListMsgRsp };
  NoteGroupAdd: { request: NoteGroupAddMsgReq; answer: NoteGroupAddMsgRsp };
  NoteGroupDelete: { request: NoteGroupDeleteMsgReq; answer: NoteGroupDeleteMsgRsp };
  NoteGroupList: { request: NoteGroupListMsgReq; answer: NoteGroupListMsgRsp };
  NoteGroupModify: { request: NoteGroupModifyMsgReq; answer: NoteGroupModifyMsgRsp };
  NoteMoveToGroup: { request: NoteMoveToGroupMsgReq; answer: NoteMoveToGroupMsgRsp };
  RelqLogin: { request: RelqLoginMsgReq; answer: RelqLoginMsgRsp };
  SafeBoxDirBatchList: { request: SafeBoxDirBatchListMsgReq; answer: SafeBoxDirBatchListMsgRsp };
  SafeBoxDirCreate: { request: SafeBoxDirCreateMsgReq; answer: SafeBoxDirCreateMsgRsp };
  TlLoginTicketGet: { request: TlLoginTicketGetMsgReq; answer: TlLoginTicketGetMsgRsp };
  ZyvoDelNoticeItem: { request: ZyvoDelNoticeItemMsgReq; answer: ZyvoDelNoticeItemMsgRsp };
  ZyvoGetUnreadNoticeCount: { request: ZyvoGetUnreadNoticeCountMsgReq; answer: ZyvoGetUnreadNoticeCountMsgRsp };
  ZyvoPageGetDirRecordList: { request: ZyvoPageGetDirRecordListMsgReq; answer: ZyvoPageGetDirRecordListMsgRsp };
  ZyvoPageGetNoticeList: { request: ZyvoPageGetNoticeListMsgReq; answer: ZyvoPageGetNoticeListMsgRsp };
  ZyvoPageGetRecordDetailList: { request: ZyvoPageGetRecordDetailListMsgReq; answer: ZyvoPageGetRecordDetailListMsgRsp };
  ZyvoPageGetRecordList: { request: ZyvoPageGetRecordListMsgReq; answer: ZyvoPageGetRecordListMsgRsp };
  ZyvoProcessNoticeItem: { request: ZyvoProcessNoticeItemMsgReq; answer: ZyvoProcessNoticeItemMsgRsp };
  ZyvoShareDelete: { request: ZyvoShareDeleteMsgReq; answer: ZyvoShareDeleteMsgRsp };
  ZyvoShareList: { request: ZyvoShareListMsgReq; answer: ZyvoShareListMsgRsp };
  ZyvoShareModify: { request: ZyvoShareModifyMsgReq; answer: ZyvoShareModifyMsgRsp };
  ZyvoSharePwdCreate: { request: ZyvoSharePwdCreateMsgReq; answer: ZyvoSharePwdCreateMsgRsp };
  ZyvoSharePwdDelete: { request: ZyvoSharePwdDeleteMsgReq; answer: ZyvoSharePwdDeleteMsgRsp };
  ZyvoSharePwdModify: { request: ZyvoSharePwdModifyMsgReq; answer: ZyvoSharePwdModifyMsgRsp };
  ZyvoShareTraceInfoList: { request: ZyvoShareTraceInfoListMsgReq; answer: ZyvoShareTraceInfoListMsgRsp };
  ZyvoTeamDirBasicInfoBatchGet: { request: ZyvoTeamDirBasicInfoBatchGetMsgReq; answer: ZyvoTeamDirBasicInfoBatchGetMsgRsp };
  ZyvoTeamDirFileCopyFromZyvo: { request: ZyvoTeamDirFileCopyFromZyvoMsgReq; answer: ZyvoTeamDirFileCopyFromZyvoMsgRsp };
  ZyvoTeamDirUserBatchOp: { request: ZyvoTeamDirUserBatchOpMsgReq; answer: ZyvoTeamDirUserBatchOpMsgRsp };
  ZyvoTeamDirUserList: { request: ZyvoTeamDirUserListMsgReq; answer: ZyvoTeamDirUserListMsgRsp };
  ZyvoTeamGroupMemberOp: { request: ZyvoTeamGroupMemberOpMsgReq; answer: ZyvoTeamGroupMemberOpMsgRsp };
  ZyvoTeamGroupModify: { request: ZyvoTeamGroupModifyMsgReq; answer: ZyvoTeamGroupModifyMsgRsp };
  ZyvoTeamListGet: { request: ZyvoTeamListGetMsgReq; answer: ZyvoTeamListGetMsgRsp };
  ZyvoTeamMemberGroupAdd: { request: ZyvoTeamMemberGroupAddMsgReq; answer: ZyvoTeamMemberGroupAddMsgRsp };
  ZyvoTeamMemberGroupDel: { request: ZyvoTeamMemberGroupDelMsgReq; answer: ZyvoTeamMemberGroupDelMsgRsp };
  ZyvoTeamModifyTeam: { request: ZyvoTeamModifyTeamMsgReq; answer: ZyvoTeamModifyTeamMsgRsp };
  ZyvoTeamTeamDataGet: { request: ZyvoTeamTeamDataGetMsgReq; answer: ZyvoTeamTeamDataGetMsgRsp };
  ZyvoTeamUserAdd: { request: ZyvoTeamUserAddMsgReq; answer: ZyvoTeamUserAddMsgRsp };
  ZyvoTeamUserAndGroupGet: { request: ZyvoTeamUserAndGroupGetMsgReq; answer: ZyvoTeamUserAndGroupGetMsgRsp };
  ZyvoTeamUserBatchDelete: { request: ZyvoTeamUserBatchDeleteMsgReq; answer: ZyvoTeamUserBatchDeleteMsgRsp };
  ZyvoTeamUserInvite: { request: ZyvoTeamUserInviteMsgReq; answer: ZyvoTeamUserInviteMsgRsp };
  ZyvoTeamUserInviteModify: { request: ZyvoTeamUserInviteModifyMsgReq; answer: ZyvoTeamUserInviteModifyMsgRsp };
  ZyvoTeamUserModify: { request: ZyvoTeamUserModifyMsgReq; answer: ZyvoTeamUserModifyMsgRsp };
  ZyvoTeamVerifyCodeCheck: { request: ZyvoTeamVerifyCodeCheckMsgReq; answer: ZyvoTeamVerifyCodeCheckMsgRsp };
  ZyvoTeamVerifyCodeSend: { request: ZyvoTeamVerifyCodeSendMsgReq; answer: ZyvoTeamVerifyCodeSendMsgRsp };
}

/**
 * A folder inside an archive. It has a name and a path but no dir_key, so it can't be passed to
 * the commands that work on a DirItem.
 */
export interface ArchiveDir {
  dir_name?: string;
  dir_path?: string;
}

/**
 * A file inside an archive, known by its path alone. Without a file_id it can't stand in for a
 * FileItem in a download or a move.
 */
export interface ArchiveFile {
  file_name?: string;
  file_path?: string;
  file_size?: number;
}

/**
 * Folders and files lie side by side in two flat lists; neither entry type has children, so a tree
 * has to be built from the paths. Four answers share this type: the list and the progress answers,
 * each in a direct form and in the form nested for shares.
 */
export interface ArchiveList {
  dir_list?: ArchiveDir[];
  file_list?: ArchiveFile[];
}

/**
 * Has the same three fields as FilePreviewCompressedFileListGetMsgReq. It travels inside
 * ZyvoShareCompressedFileListGetMsgReq, next to the share_key and pwd that the direct command has
 * no place for.
 */
export interface ArchiveListReq {
  pdir_key?: string;
  file_id?: string;
  file_owner?: number;
}

/**
 * The list may be absent: has_got_list says whether it is there, and task_id is the value that
 * ArchiveProgressReq takes. A caller must be ready for the list to arrive in an ArchiveProgressRsp
 * instead.
 */
export interface ArchiveListRsp {
  has_got_list?: boolean;
  list_rsp?: ArchiveList;
  task_id?: string;
}

/**
 * Unlike FilePreviewCompressedFileProgressQueryMsgReq, this nested form has no file_owner,
 * although ArchiveListReq does have one.
 */
export interface ArchiveProgressReq {
  pdir_key?: string;
  file_id?: string;
  task_id?: string;
}

/**
 * Progress and status are plain numbers with no range or set of values declared, so the compiler
 * accepts any number in a comparison. The list is optional here too and needs a check of its own.
 */
export interface ArchiveProgressRsp {
  decompress_progress?: number;
  decompress_status?: number;
  list_rsp?: ArchiveList;
}

/**
 * The ids are numbers, like feed_id of a FeedItem, and are not to be mixed up with the day_feed_id
 * of a FeedDay, which has the same type.
 */
export interface BatchDelRecentFeedItemMsgReq {
  feed_id_list?: number[];
}

/**
 * Record<never, never> is an object type without known fields. Reading a property of such an
 * answer doesn't compile, but any value other than null and undefined can be assigned to it, so
 * the type doesn't prove that the object is empty. The other empty requests and answers work the
 * same way.
 */
export type BatchDelRecentFeedItemMsgRsp = Record<never, never>;

/**
 * Places one upload or one new folder within a larger batch. ShareDirFileUploadMsgReq and
 * ShareDirSubDirCreateMsgReq carry it, so files and folders of one batch can name the same
 * batch_id.
 */
export interface BatchInfo {
  batch_id?: string;
  batch_total?: number;
  current_index?: number;
}

/**
 * Both lists are optional, and so are the fields of their items. The type therefore also admits a
 * request that names nothing; whoever builds it has to see to the content.
 */
export interface ClipBoardTransMsgReq {
  dir_list?: DirItem[];
  file_list?: FileItem[];
}

export interface ClipBoardTransMsgRsp {
  trans_key?: string;
}

export interface ClipBoardViewMsgReq {
  trans_key?: string;
}

/**
 * Besides the items it can carry file_owner, pwd and share_key, the same names that
 * ZyvoShareBatchDownloadMsgReq takes. is_zyvo_share is the flag to look at before those three are
 * used.
 */
export interface ClipBoardViewMsgRsp {
  is_zyvo_share?: boolean;
  file_list?: FileItem[];
  dir_list?: DirItem[];
  file_owner?: number;
  pwd?: string;
  share_key?: string;
}

/**
 * Request and answer use the same item type: a question fills in the keys, and the values come
 * back in elements of the same form.
 */
export interface CloudConfigGetMsgReq {
  item?: CloudConfigItem[];
}

export interface CloudConfigGetMsgRsp {
  item?: CloudConfigItem[];
}

/**
 * The key is the one required field, so an item can be matched by it without a check. The value
 * may be undefined, and ret is kept per item, which lets one key fail while others succeed.
 */
export interface CloudConfigItem {
  key: string;
  value?: string;
  ret?: number;
  desc?: string;
  op_type?: number;
  delimiter?: string;
}

/**
 * The answer to this request has no fields, so a ret for a single item has no place to come back
 * in, unlike with CloudConfigGet.
 */
export interface CloudConfigSetMsgReq {
  item?: CloudConfigItem[];
}

export type CloudConfigSetMsgRsp = Record<never, never>;

/**
 * Has the fields of DiskDirBatchListMsgReq. It exists as a type of its own because two other
 * requests nest it: the safe box wraps it with a token, ShareDirAllList with an owner.
 */
export interface DirBatchListReq {
  pdir_key?: string;
  dir_list?: DirListReqItem[];
}

/**
 * Holds one DirListing for a listed folder, each with a retcode of its own; success of the command
 * alone doesn't mean that each folder could be read.
 */
export interface DirBatchListRsp {
  dir_list?: DirListing[];
}

/**
 * The names of a path as separate strings, with a single dir_key for the whole chain. TeamRecord
 * has is_dir_chain_valid beside it, which should be looked at before the path is shown.
 */
export interface DirChainInfo {
  dir_key?: string;
  path_dir_name_list?: string[];
}

export interface DirDetailInfo {
  total_file_size?: number;
}

/**
 * The common form of a folder in requests, listings and answers. As all fields are optional, the
 * compiler doesn't say which of them a command needs; a bare { dir_key } type-checks everywhere.
 * The answers of the three commands that create a folder in a disk, a team or a shared folder have
 * the same twelve fields, so a fresh folder can be used as a DirItem without conversion.
 */
export interface DirItem {
  dir_key?: string;
  pdir_key?: string;
  ppdir_key?: string;
  dir_name?: string;
  dir_ctime?: number;
  dir_mtime?: number;
  dir_attr?: number;
  dir_detail_info?: DirDetailInfo;
  ext_info?: ItemExtInfo;
  zyvo_team_dir_info?: ZyvoTeamDirInfo;
  owner_uin?: number;
  dir_status?: number;
}

/**
 * start and count belong to the single folder, not to the batch. One request can so ask for the
 * first page of one folder and a later page of another, for example start 0 and start 100.
 */
export interface DirListReqItem {
  dir_key?: string;
  get_type?: number;
  start?: number;
  count?: number;
  sort_field?: number;
  reverse_order?: boolean;
  get_abstract_url?: boolean;
}

/**
 * One folder of a batch listing. Its retcode is separate from that of the message head, so check
 * it before reading the lists. finish_flag is also per folder: one folder of a batch may be
 * complete while another still has pages to fetch.
 */
export interface DirListing {
  retcode?: number;
  dir_key?: string;
  pdir_key?: string;
  dir_list?: DirItem[];
  file_list?: FileItem[];
  /**
   * The totals stand apart from the lists, so with a count of 100 a page can hold 100 entries
   * while these numbers are larger. Don't use the array lengths as totals.
   */
  total_dir_count?: number;
  total_file_count?: number;
  total_space?: number;
  finish_flag?: boolean;
  hide_dir_count?: number;
  hide_file_count?: number;
}

/**
 * Carries the old and the new name together with three keys. DiskDirAttrModifyMsgReq and
 * ZyvoTeamDirAttrModifyMsgReq have the same five fields; this copy is what
 * SafeBoxDirAttrModifyMsgReq nests as safe_req.
 */
export interface DirRenameReq {
  ppdir_key?: string;
  pdir_key?: string;
  dir_key?: string;
  dst_dir_name?: string;
  src_dir_name?: string;
}

/**
 * The outcome for one folder of a batch. A batch command can succeed as a whole and still report a
 * retcode for single folders, so callers have to go through the list to find what was left out.
 */
export interface DirResult {
  dir_key?: string;
  dir_name?: string;
  retcode?: number;
  retmsg?: string;
}

/**
 * Only key and size; the answer of LibGetDirDetail is a list of these, to be joined with the
 * caller's folders by dir_key.
 */
export interface DirSize {
  dir_key?: string;
  total_file_size?: number;
}

export type DiskConfigGetMsgReq = Record<never, never>;

/**
 * The values lie two levels down, in key_value_info.items, and both levels may be undefined.
 */
export interface DiskConfigGetMsgRsp {
  key_value_info?: KeyValueInfo;
}

/**
 * In spite of "Attr" in the name, the only things to change here are the names: src_dir_name and
 * dst_dir_name. There is no field for dir_attr.
 */
export interface DiskDirAttrModifyMsgReq {
  pdir_key?: string;
  ppdir_key?: string;
  dir_key?: string;
  src_dir_name?: string;
  dst_dir_name?: string;
}

export type DiskDirAttrModifyMsgRsp = Record<never, never>;

export interface DiskDirBatchListMsgReq {
  pdir_key?: string;
  dir_list?: DirListReqItem[];
}

export interface DiskDirBatchListMsgRsp {
  dir_list?: DirListing[];
}

/**
 * Differs from ZyvoTeamDirCreateMsgReq only by ext_info. The form for shared folders,
 * ShareDirSubDirCreateMsgReq, has no create_type either, but adds an owner and the batch.
 */
export interface DiskDirCreateMsgReq {
  pdir_key?: string;
  ppdir_key?: string;
  dir_name?: string;
  file_exist_option?: number;
  create_type?: number;
  ext_info?: ItemExtInfo;
}

export interface DiskDirCreateMsgRsp {
  dir_key?: string;
  pdir_key?: string;
  ppdir_key?: string;
  dir_name?: string;
  dir_ctime?: number;
  dir_mtime?: number;
  dir_attr?: number;
  dir_detail_info?: DirDetailInfo;
  ext_info?: ItemExtInfo;
  zyvo_team_dir_info?: ZyvoTeamDirInfo;
  owner_uin?: number;
  dir_status?: number;
}

/**
 * One source and one target folder hold for the whole batch. Items that lie in different folders
 * therefore need one request for each source folder.
 */
export interface DiskDirFileBatchCopyMsgReq {
  dir_list?: DirItem[];
  file_list?: FileItem[];
  src_pdir_key?: string;
  dst_pdir_key?: string;
}

/**
 * Folders and files report in separate lists with their own retcodes; a copy can succeed for some
 * items and fail for others.
 */
export interface DiskDirFileBatchCopyMsgRsp {
  dir_list?: DirResult[];
  file_list?: FileResult[];
}

/**
 * Not a batch in the sense of its neighbours: it names no items at all. Code written for
 * ZyvoTeamDirFileBatchDeleteExMsgReq can't be reused here, although the command names match.
 */
export interface DiskDirFileBatchDeleteExMsgReq {
  /**
   * A boolean, where the other requests have an array of DirItem under this name; the same goes
   * for file_list below.
   */
  dir_list?: boolean;
  file_list?: boolean;
  delete_completely?: boolean;
  del_recursive?: boolean;
}

export type DiskDirFileBatchDeleteExMsgRsp = Record<never, never>;

/**
 * Names its items and gets a result for each one back, which the form with "Ex" above does not.
 */
export interface DiskDirFileBatchDeleteMsgReq {
  dir_list?: DirItem[];
  file_list?: FileItem[];
}

export interface DiskDirFileBatchDeleteMsgRsp {
  dir_list?: DirResult[];
  file_list?: FileResult[];
}

/**
 * Field for field the same as DiskDirFileBatchCopyMsgReq, so the compiler can't tell a move from a
 * copy once the object is built. Only the command name with which it is sent decides whether the
 * originals stay.
 */
export interface DiskDirFileBatchMoveMsgReq {
  dir_list?: DirItem[];
  file_list?: FileItem[];
  src_pdir_key?: string;
  dst_pdir_key?: string;
}

export interface DiskDirFileBatchMoveMsgRsp {
  dir_list?: DirResult[];
  file_list?: FileResult[];
}

/**
 * Asks about one folder and gets totals back. The two flags ask for sizes of the folder and of its
 * subfolders, but the answer has only one set of totals and no list by subfolder.
 */
export interface DiskDirQueryMsgReq {
  dir_key?: string;
  pdir_key?: string;
  option?: number;
  get_dir_detail_info?: boolean;
  get_sub_dir_detail_info?: boolean;
}

export interface DiskDirQueryMsgRsp {
  total_file_count?: number;
  total_dir_count?: number;
  total_file_size?: number;
}

/**
 * FileDownloadReq and ZyvoTeamFileBatchDownloadMsgReq have the same two fields. Shares and shared
 * folders need more to say whose files these are, so their requests extend this form with a
 * share_key or an owner.
 */
export interface DiskFileBatchDownloadMsgReq {
  file_list?: FileItem[];
  download_type?: number;
}

export interface DiskFileBatchDownloadMsgRsp {
  file_list?: DownloadItem[];
}

/**
 * Files go out and come back in the same type: a caller can send items with little more than their
 * keys and merge the fuller ones from the answer by file_id.
 */
export interface DiskFileBatchQueryMsgReq {
  file_list?: FileItem[];
}

export interface DiskFileBatchQueryMsgRsp {
  file_list?: FileItem[];
}

export interface DiskFileCloudPlayMsgReq {
  file_id?: string;
  pdir_key?: string;
  ppdir_key?: string;
  filename?: string;
  uin?: number;
}

/**
 * Two sources of the same film may come back. hd_video_exists tells about the first; the original
 * has its own urls and cookie, while the hd form has paths only, so the two need different
 * handling.
 */
export interface DiskFileCloudPlayMsgRsp {
  hd_video_exists?: boolean;
  hd_video_play_info?: HdVideoPlayInfo;
  origin_video_play_info?: OriginVideoPlayInfo;
}

/**
 * The optional owner is the ShareDirOwner that the requests for shared folders use.
 * ShareDirFileAbsMsgReq is the narrower form, without filename and ppdir_key.
 */
export interface DiskFileDocDownloadAbsMsgReq {
  file_id?: string;
  pdir_key?: string;
  ppdir_key?: string;
  filename?: string;
  owner?: ShareDirOwner;
}

/**
 * The value of the cookie is in the field cookie here, not in cookie_value as in DownloadItem and
 * the package answers. Code shared between the two kinds of download has to map the name, or it
 * sends no cookie value.
 */
export interface DiskFileDocDownloadAbsMsgRsp {
  https_download_url?: string;
  download_url?: string;
  https_downloaddns?: string;
  cookie_name?: string;
  cookie?: string;
}

/**
 * The items are grouped by their folder, one PackDir for each, so unlike copy and move one request
 * can gather items from several folders into a single archive.
 */
export interface DiskFilePackageDownloadMsgReq {
  pdir_list?: PackDir[];
  zip_filename?: string;
}

/**
 * One archive means one url, so the fields are flat and no list comes back. The package answers
 * for the safe box, the teams and the shared folders have the same five fields.
 */
export interface DiskFilePackageDownloadMsgRsp {
  https_download_url?: string;
  download_url?: string;
  https_server_name?: string;
  cookie_name?: string;
  cookie_value?: string;
}

/**
 * filename stands for the new name and src_filename for the old one, whereas the folder requests
 * say dst_dir_name and src_dir_name. Mixing up the two patterns still compiles, since all are
 * optional strings.
 */
export interface DiskFileRenameMsgReq {
  ppdir_key?: string;
  pdir_key?: string;
  file_id?: string;
  filename?: string;
  src_filename?: string;
}

export type DiskFileRenameMsgRsp = Record<never, never>;

/**
 * Describes the file before its content is sent; the answer then says where to send it.
 * UploadFileItem, which notes use, has the same fields except file_data.
 */
export interface DiskFileUploadMsgReq {
  ppdir_key?: string;
  pdir_key?: string;
  file_id?: string;
  file_size?: number;
  filename?: string;
  file_sha?: string;
  file_md5?: string;
  file_exist_option?: number;
  file_attr_mtime?: number;
  ext_info?: ItemExtInfo;
  file_data?: string;
  replaced_file?: ReplacedFile;
  upload_id?: string;
}

/**
 * Tells how to go on with an upload. file_exist has to be looked at first: with it set, the
 * content is already known to the service. Otherwise check_key, server_name, server_port and
 * block_size describe the transfer. ShareDirFileUploadMsgRsp has the same fifteen fields, so one
 * uploader can serve both commands.
 */
export interface DiskFileUploadMsgRsp {
  check_key?: string;
  file_exist?: boolean;
  file_id?: string;
  filename?: string;
  file_ctime?: number;
  file_mtime?: number;
  file_version?: number;
  server_name?: string;
  server_port?: number;
  inside_upload_ip?: string;
  channel_count?: number;
  ext_channel_count?: number;
  block_size?: number;
  upload_ext_info?: string;
  pdir_key?: string;
}

/**
 * latest_dtime is also a field of DiskRecycleListMsgRsp, so the value of the list that the user
 * saw can be sent along with the wish to clear it.
 */
export interface DiskRecycleClearMsgReq {
  latest_dtime?: number;
}

export type DiskRecycleClearMsgRsp = Record<never, never>;

/**
 * The folder to restore into is given once for the whole batch, by its key and that of its parent
 * field dst_ppdir_key; an item has no target of its own.
 */
export interface DiskRecycleDirFileBatchRestoreMsgReq {
  dir_list?: RecycleDirRestore[];
  file_list?: RecycleFileRestore[];
  dst_ppdir_key?: string;
  dst_pdir_key?: string;
}

/**
 * Uses the element types of the request again. The retcode and retmsg in them make sense only on
 * this way back, so results are found here and not in DirResult or FileResult.
 */
export interface DiskRecycleDirFileBatchRestoreMsgRsp {
  dir_list?: RecycleDirRestore[];
  file_list?: RecycleFileRestore[];
}

/**
 * Takes the entries as DiskRecycleList delivers them, so they need no conversion. The results come
 * back as DirResult and FileResult, to be matched by dir_key and file_id.
 */
export interface DiskRecycleDirFileClearMsgReq {
  dir_list?: RecycleDirItem[];
  file_list?: RecycleFileItem[];
}

export interface DiskRecycleDirFileClearMsgRsp {
  dir_list?: DirResult[];
  file_list?: FileResult[];
}

/**
 * Folders and files share one window of start and count, although the answer delivers them in two
 * lists.
 */
export interface DiskRecycleListMsgReq {
  start?: number;
  count?: number;
  sort_field?: number;
  reverse_order?: boolean;
}

/**
 * Has total_count and change_mark in addition to what ZyvoTeamRecycleListMsgRsp offers. Code that
 * serves both recycle bins can rely only on finish_flag to know the end.
 */
export interface DiskRecycleListMsgRsp {
  dir_list?: RecycleDirItem[];
  file_list?: RecycleFileItem[];
  finish_flag?: boolean;
  latest_dtime?: number;
  change_mark?: string;
  total_count?: number;
}

export interface DiskTempFileBatchDeleteMsgReq {
  file_list?: FileItem[];
}

export type DiskTempFileBatchDeleteMsgRsp = Record<never, never>;

/**
 * The flags choose which parts are wanted, so a part missing in the answer may simply not have
 * been asked for. space_mark_of is the exception among them: a string, not a flag.
 */
export interface DiskUserConfigGetMsgReq {
  get_coupon?: boolean;
  get_download_coupon?: boolean;
  get_sync_disk?: boolean;
  get_vip?: boolean;
  get_upload_flow?: boolean;
  get_backup_control?: boolean;
  get_od_coupon?: boolean;
  get_entry_info?: boolean;
  get_space_info?: boolean;
  get_user_info?: boolean;
  get_high_speed_flow_info?: boolean;
  space_mark_of?: string;
}

/**
 * Three of its parts, the two flow infos and the vip info, have the same types and names as in
 * DiskUserInfoGetMsgRsp, so a refresh can overwrite them there. The space figures are nested in
 * space_info here but flat in that answer.
 */
export interface DiskUserConfigGetMsgRsp {
  space_info?: SpaceInfo;
  keshdisk_flow_info?: KeshdiskFlowInfo;
  high_speed_flow_info?: HighSpeedFlowInfoMsg;
  zyvo_vip_info?: ZyvoVipInfo;
  space_mark?: string;
}

/**
 * Mixes facts about the device with flags for optional parts of the answer. The command runs
 * at_start, and the parts behind the is_get flags, such as pwd_token_info or user_reward_info,
 * should be taken as absent unless asked for.
 */
export interface DiskUserInfoGetMsgReq {
  auto_create_user?: boolean;
  show_migrate_favorites?: boolean;
  show_keshdisk_migrate?: boolean;
  local_mac?: string;
  dev_name?: string;
  ap_mac?: string;
  ap_name?: string;
  enabled_wifi?: boolean;
  flash_image_width?: number;
  flash_image_height?: number;
  is_get_keshnook_flag?: boolean;
  is_get_upload_flow_flag?: boolean;
  app_data?: string;
  is_get_tag_flag?: boolean;
  is_get_zyvo_flag?: boolean;
  is_get_high_speed_flow_info?: boolean;
  is_get_pwd_token?: boolean;
  is_get_user_reward_info?: boolean;
  is_get_banner_is_new_user?: boolean;
  is_get_clean_info?: boolean;
}

/**
 * One large answer with the limits, the root keys, the figures and the account of the user. Since
 * each field is optional, code that splits batches by one of the limits needs a fallback for
 * undefined: a comparison with undefined is false, and a loop that steps by it would not advance
 * properly.
 */
export interface DiskUserInfoGetMsgRsp {
  max_dir_layer_number?: number;
  max_index_number?: number;
  max_single_file_size?: number;
  max_index_number_per_level?: number;
  server_time?: number;
  max_tiny_file_size?: number;
  max_filename_length?: number;
  max_dir_name_length?: number;
  change_st_interval?: number;
  plugin_switch_flag?: number;
  user_ctime?: number;
  user_mtime?: number;
  index_number?: number;
  used_space?: number;
  /**
   * The root and the main folder have separate keys, and the member folders further down have a
   * pair of their own; the four are plain strings that the compiler can't keep apart.
   */
  root_dir_key?: string;
  main_dir_key?: string;
  total_space?: number;
  dir_total?: number;
  file_total?: number;
  page_size?: number;
  nick_name?: string;
  checksum?: number;
  uin?: number;
  head_img_url?: string;
  https_head_img_url?: string;
  /**
   * The batch limits are split by operation and by folder or file. A batch with both kinds has to
   * respect two of them, for example max_batch_dir_move_number for its folders and
   * max_batch_file_move_number for its files.
   */
  max_batch_dir_delete_number?: number;
  max_batch_file_delete_number?: number;
  max_batch_dir_move_number?: number;
  max_batch_file_move_number?: number;
  max_batch_dir_outer_linker_number?: number;
  max_batch_file_outer_linker_number?: number;
  max_batch_dir_restore_number?: number;
  max_batch_file_restore_number?: number;
  max_batch_dir_package_download_number?: number;
  max_batch_file_package_download_number?: number;
  max_batch_dir_list_number?: number;
  max_batch_file_download_number?: number;
  max_batch_file_copy_number?: number;
  max_batch_file_copy_to_offline_number?: number;
  max_batch_file_copy_to_other_bid_number?: number;
  max_batch_file_copy_from_other_bid_number?: number;
  max_batch_file_attr_modify_number?: number;
  max_batch_file_query_number?: number;
  max_batch_dir_attr_modify_number?: number;
  max_batch_file_upload_number?: number;
  max_batch_dir_clear_number?: number;
  max_batch_file_clear_number?: number;
  is_pwd_open?: boolean;
  is_new_user?: boolean;
  is_favorites_user?: boolean;
  is_tolli_zyvo_collection_user?: boolean;
  is_show_keshdisk_migrate_user?: boolean;
  is_show_migrate_favorites?: boolean;
  is_zyvo_mobile_user?: boolean;
  is_zyvo_keshdisk_user?: boolean;
  is_keshdisk_pwd_open?: boolean;
  is_keshdisk_pwd_entry_visible?: boolean;
  flash_start_time?: number;
  flash_end_time?: number;
  flash_image_url?: string;
  flash_enable_click?: boolean;
  flash_click_url?: string;
  flash_show_duration?: number;
  recommend_apps_url?: string;
  faq_url?: string;
  offline_faq_url?: string;
  agreement_url?: string;
  pwd_forget_url?: string;
  https_faq_url?: string;
  https_pwd_forget_url?: string;
  has_photo_trans?: boolean;
  photo_key?: string;
  has_photo_file_cnt?: number;
  app_data?: string;
  max_pic_num_of_note?: number;
  max_pic_width_of_note?: number;
  max_pic_high_of_note?: number;
  /**
   * A number, though its name reads like a flag; a comparison with true would not compile.
   */
  enabled_upload_video_file?: number;
  owa_supported_ext?: string;
  owa_max_file_size?: number;
  lib3_trans_flag?: boolean;
  temporary_file_max_valid_time?: number;
  keshdisk_flow_info?: KeshdiskFlowInfo;
  high_speed_flow_info?: HighSpeedFlowInfoMsg;
  keshdisk_tag_flag_info?: KeshdiskTagFlagInfo;
  zyvo_vip_info?: ZyvoVipInfo;
  /**
   * Same type as terminal_info below, so the speeds and task numbers of the two can be compared
   * field by field.
   */
  vip_terminal_info?: TerminalInfo;
  terminal_info?: TerminalInfo;
  member_root_dir_key?: string;
  member_main_dir_key?: string;
  pwd_token_info?: PwdTokenInfo;
  user_reward_info?: KeshdiskUserRewardInfo;
  space_clean_info?: SpaceCleanInfoMsg;
  is_login_back?: boolean;
  space_mark?: string;
}

/**
 * Says name and size where FileItem says filename and file_size, so a document must be mapped
 * before it goes into a file list. The assignment would still compile, because file_id and the
 * folder keys match.
 */
export interface DocItem {
  file_id?: string;
  name?: string;
  doc_key?: string;
  owner_name?: string;
  owner_uin?: number;
  etime?: number;
  pdir_key?: string;
  ppdir_key?: string;
  size?: number;
}

/**
 * Describes one download completely: address, size, digest, and the cookie as a name and a value.
 * It carries neither file_id nor file name, so an element can't be matched to its request by id.
 */
export interface DownloadItem {
  https_download_url?: string;
  download_url?: string;
  https_server_name?: string;
  outside_download_ip?: string;
  file_size?: number;
  file_sha?: string;
  concurrent?: number;
  block_size?: number;
  cookie_name?: string;
  cookie_value?: string;
  file_mtime?: number;
  /**
   * A list of whole files, while the field beside in ReplacedFile is a string. The two have
   * nothing in common but the name.
   */
  beside?: FileItem[];
}

/**
 * The body of an answer that has nothing to tell. The safe box needs it as a named type, because
 * its answers for renaming wrap a body even when only the token matters.
 */
export type Empty = Record<never, never>;

/**
 * Who is calling, from which device and in whose name. It is used in RspMsgBody as well as in
 * ReqMsgBody, despite "Req" in the name. Team, group and language are optional parts of it and not
 * of the single commands, which is why the team requests name no team.
 */
export interface ExtReqHead {
  device_mac?: string;
  device_id?: string;
  phone_number?: string;
  localip?: string;
  business_appid?: number;
  service_ip?: number;
  channel_id?: number;
  channel_dev_id?: string;
  login_keytype?: number;
  login_key?: string;
  /**
   * The tokens are grouped in an object of their own, next to login_key and login_keytype, which
   * lie directly in this head.
   */
  token_info?: TokenInfo;
  wid?: number;
  group_info?: GroupInfo;
  buss_type?: number;
  pelto_user_info?: PeltoUserInfo;
  zyvo_team_info?: ZyvoTeamInfo;
  language_info?: ZyvoLanguageInfo;
}

/**
 * The entries of one day. day_feed_id is a number here, but GetRecentFeedDayDetailMsgReq takes it
 * as a string, so it must be converted before the rest of the day is fetched. has_more tells
 * whether that is needed.
 */
export interface FeedDay {
  day_feed_id?: number;
  day_server_version?: string;
  has_more?: boolean;
  feed_items?: FeedItem[];
  change_mark?: string;
}

/**
 * Four kinds of content in separate lists. The order between, say, a note and a file of the same
 * entry is not recorded, because no common list exists.
 */
export interface FeedDetail {
  dir_list?: DirItem[];
  file_list?: FileItem[];
  note_list?: NoteItem[];
  share_list?: ShareItem[];
}

/**
 * The counts describe the whole entry, while feed_detail may hold only a part of it; has_more
 * tells the two cases apart. An entry with file_total_num 50 can thus arrive with far fewer files
 * in its detail.
 */
export interface FeedItem {
  feed_id?: number;
  version?: string;
  feed_type?: number;
  feed_ctime?: number;
  feed_mtime?: number;
  source?: string;
  feed_desc?: string;
  file_total_num?: number;
  file_pic_num?: number;
  file_video_num?: number;
  note_total_num?: number;
  dir_total_num?: number;
  feed_detail?: FeedDetail;
  has_more?: boolean;
  max_show_num?: number;
  feed_status?: number;
}

/**
 * The nested twin of DiskFileBatchDownloadMsgReq, needed by SafeBoxFileBatchDownloadMsgReq to put
 * a token beside it.
 */
export interface FileDownloadReq {
  file_list?: FileItem[];
  download_type?: number;
}

export interface FileDownloadRsp {
  file_list?: DownloadItem[];
}

/**
 * The common form of a file in requests, listings, searches and groups. No field is required, so a
 * request with an incomplete item compiles and the gap shows only in the answer. It is also the
 * whole safe_req of SafeBoxFileDocPreview.
 */
export interface FileItem {
  file_id?: string;
  pdir_key?: string;
  ppdir_key?: string;
  filename?: string;
  /**
   * Stands beside filename as a second name field. Both are optional, so code that reads only one
   * of them gets undefined when just the other is filled.
   */
  file_name?: string;
  file_size?: number;
  file_cursize?: number;
  file_sha?: string;
  file_md5?: string;
  file_ctime?: number;
  file_mtime?: number;
  file_version?: number;
  ext_info?: ItemExtInfo;
  zyvo_team_dir_info?: ZyvoTeamDirInfo;
  file_status?: number;
  may_replace?: boolean;
}

/**
 * The id alone is enough to cancel; it comes from the answer of the command that started the work,
 * FilePreviewCompressedFileDecompress.
 */
export interface FilePreviewCompressedFileDecompressCancelMsgReq {
  task_id?: string;
}

export type FilePreviewCompressedFileDecompressCancelMsgRsp = Record<never, never>;

/**
 * Source and target are both spelled out: a file in a folder on one side, a folder and the one
 * above it on the other. The password belongs to this request only; listing the archive has no
 * field for one.
 */
export interface FilePreviewCompressedFileDecompressMsgReq {
  src_pdir_key?: string;
  src_file_id?: string;
  dst_pdir_key?: string;
  dst_ppdir_key?: string;
  file_owner?: number;
  decompress_type?: number;
  password?: string;
  cur_dir_file_path?: string;
  /**
   * The plural form of the field above. Both can be set at once as far as the type goes, so a
   * caller has to decide on one.
   */
  cur_dir_file_paths?: string[];
}

export interface FilePreviewCompressedFileDecompressMsgRsp {
  task_id?: string;
}

/**
 * Besides the file itself it names the file_owner, which is a number like the uin fields. The
 * answer may come without a list but with a task_id for the progress query.
 */
export interface FilePreviewCompressedFileListGetMsgReq {
  pdir_key?: string;
  file_id?: string;
  file_owner?: number;
}

export interface FilePreviewCompressedFileListGetMsgRsp {
  has_got_list?: boolean;
  list_rsp?: ArchiveList;
  task_id?: string;
}

/**
 * Needs the file again and not just the task_id, unlike the query for a PDF conversion, which
 * takes the id alone. The caller therefore has to keep both until the work has ended.
 */
export interface FilePreviewCompressedFileProgressQueryMsgReq {
  pdir_key?: string;
  file_id?: string;
  task_id?: string;
  file_owner?: number;
}

/**
 * Serves listing as well as unpacking: both hand out a task_id, and list_rsp has a meaning only
 * where a list was asked for.
 */
export interface FilePreviewCompressedFileProgressQueryMsgRsp {
  decompress_progress?: number;
  decompress_status?: number;
  list_rsp?: ArchiveList;
}

export interface FilePreviewDocPreviewMsgReq {
  file_type?: string;
  pdir_key?: string;
  file_id?: string;
  file_owner?: number;
  result_type?: number;
}

/**
 * Only urls, no cookie and no server name, in contrast to the preview answers for documents of a
 * disk, a team or a shared folder.
 */
export interface FilePreviewDocPreviewMsgRsp {
  https_download_url?: string;
  download_url?: string;
}

export interface FileRenameReq {
  ppdir_key?: string;
  pdir_key?: string;
  file_id?: string;
  filename?: string;
  src_filename?: string;
}

/**
 * The counterpart of DirResult for files. Its key is file_id, so results for folders and files
 * can't be put into one map without marking their kind.
 */
export interface FileResult {
  file_id?: string;
  filename?: string;
  retcode?: number;
  retmsg?: string;
}

export type FileSearchTipsListMsgReq = Record<never, never>;

export interface FileSearchTipsListMsgRsp {
  tips_word_list?: string[];
}

/**
 * local_context is the request's side of the paging: the answer has a server_context of the same
 * type to send back with the next request. A new keyword must not carry along the context of an
 * old one.
 */
export interface FileSearchbyKeyWordMsgReq {
  keyword?: string;
  local_context?: string;
  type?: number;
  suffix?: string;
  location?: number;
  count?: number;
}

/**
 * The results are of mixed kinds; see the type field of SearchResult. finish_flag ends the paging,
 * and total_number may exceed the length of the list.
 */
export interface FileSearchbyKeyWordMsgRsp {
  search_result_list?: SearchResult[];
  finish_flag?: boolean;
  total_number?: number;
  server_context?: string;
  is_reading?: boolean;
  change_mark?: string;
}

/**
 * One allowance with its own time span. add_time and end_time are plain numbers without a declared
 * unit, so check the unit before comparing them with Date.now(), which counts milliseconds.
 */
export interface FlowItemInfoMsg {
  extra_id?: string;
  add_time?: number;
  end_time?: number;
  total_flow_size?: number;
  used_flow_size?: number;
  flow_status?: number;
  source?: number;
}

/**
 * Both the id and the version are strings here. The id of a FeedDay is a number and needs String()
 * first.
 */
export interface GetRecentFeedDayDetailMsgReq {
  local_version?: string;
  day_feed_id?: string;
  count?: number;
}

export interface GetRecentFeedDayDetailMsgRsp {
  feed_items?: FeedItem[];
  has_more?: boolean;
  server_version?: string;
  change_mark?: string;
}

/**
 * Has no count, unlike the request for a single day; how much comes back can't be limited from
 * this side, and finish_flag in the answer tells whether more is to follow.
 */
export interface GetRecentFeedDayListMsgReq {
  local_version?: string;
  load_type?: number;
}

/**
 * server_version answers the local_version of the request. Both are strings, so the value can be
 * kept as it came and sent with the next call.
 */
export interface GetRecentFeedDayListMsgRsp {
  feed_list?: FeedDay[];
  finish_flag?: boolean;
  server_version?: string;
}

export interface GroupInfo {
  group_id?: number;
  root_group_id?: number;
  member_id?: number;
  op_user_type?: number;
}

export interface HdVideoPlayInfo {
  https_cos_path?: string;
  dl_proxy_https_cos_path?: string;
}

/**
 * The vip part is a single allowance, the coupons are a list of them. The totals above cover
 * neither part by declaration, so don't assume that the sums agree.
 */
export interface HighSpeedFlowInfoMsg {
  total_flow_size?: number;
  used_flow_size?: number;
  vip_high_speed_flow_info?: FlowItemInfoMsg;
  coupon_high_speed_flow_info?: FlowItemInfoMsg[];
}

/**
 * ZyvoInboxAddMsgRsp has the same four fields at its top level, while ZyvoInboxInfoGetMsgRsp nests
 * this type in inbox_info. Code for both has to unwrap only the second.
 */
export interface InboxInfo {
  inbox_key?: string;
  raw_url?: string;
  is_close_inbox?: boolean;
  expired_time?: number;
}

/**
 * Shared by the command that creates an invitation and the one that changes it, so the same form
 * can be filled in once and sent to either.
 */
export interface InviteAttrInfo {
  need_review?: boolean;
  invite_type?: number;
  expired_time?: number;
}

/**
 * The shape of a batch without a target, as the safe box needs it for deleting. The lists have the
 * same names and types as in DiskDirFileBatchDeleteMsgReq.
 */
export interface ItemBatchReq {
  dir_list?: DirItem[];
  file_list?: FileItem[];
}

/**
 * Answers a deletion as well as both moves of the safe box, each time wrapped with a token as
 * safe_rsp.
 */
export interface ItemBatchRsp {
  dir_list?: DirResult[];
  file_list?: FileResult[];
}

/**
 * A collection of extras for quite different items: pictures with size and place, documents,
 * inboxes, uploads in a batch. Files, folders, share entries and upload requests all point here,
 * so expect most fields to be undefined for any given item and test the one you need.
 */
export interface ItemExtInfo {
  take_time?: number;
  long_time?: number;
  width?: number;
  height?: number;
  latitude?: number;
  longitude?: number;
  thumb_url?: string;
  https_url?: string;
  is_morvane_docs?: boolean;
  morvane_docs_info?: MorvaneDocsInfo;
  owner_uin?: number;
  owner_nickname?: string;
  upload_uin?: number;
  upload_nickname?: string;
  inbox_key?: string;
  dir_bit_flag?: number;
  is_user_close_inbox?: boolean;
  path?: string;
  batch_id?: string;
  total_num?: number;
  number?: number;
  file_upload_type?: number;
  upload_time?: number;
}

/**
 * Extends the fields of DiskDirFileBatchMoveMsgReq by src_ppdir_key and dst_ppdir_key. The safe
 * box uses it twice, for moves within it and for moving out.
 */
export interface ItemMoveReq {
  dir_list?: DirItem[];
  file_list?: FileItem[];
  src_pdir_key?: string;
  dst_pdir_key?: string;
  src_ppdir_key?: string;
  dst_ppdir_key?: string;
}

/**
 * The size allowed each day and the size used so far. What is left is the difference of the two,
 * and either of them may be undefined, which would make the result NaN.
 */
export interface KeshdiskFlowInfo {
  flow_every_day_max_upload_size?: number;
  flow_has_upload_size?: number;
}

export interface KeshdiskTagFlagInfo {
  tag_white_user_state?: number;
}

export interface KeshdiskUserRewardInfo {
  has_reward?: boolean;
  dead_line?: number;
  banner_is_new_user?: boolean;
}

/**
 * Paged by offset and count, but the answer has neither a total nor a finish_flag. The end can be
 * told only from the list itself, for instance from a page that comes back empty.
 */
export interface KeshmailGetAddrListMsgReq {
  offset?: number;
  count?: number;
}

export interface KeshmailGetAddrListMsgRsp {
  keshmail_addr_list?: MailAddr[];
}

export interface KeshmailSendMailMsgReq {
  text_type?: string;
  subject?: string;
  content?: string;
  from_user?: string;
  to_user_list?: string[];
}

/**
 * is_held is a case between success and failure: the command has been answered without an error,
 * yet the mail may not be on its way. ZyvoTeamUserInviteMsgRsp has the same flag.
 */
export interface KeshmailSendMailMsgRsp {
  is_held?: boolean;
}

export interface KeyValueInfo {
  items?: KeyValueItem[];
}

/**
 * The key is a string, whereas LoginInfoItem has a number under the same name. The two lists can't
 * be exchanged.
 */
export interface KeyValueItem {
  key?: string;
  value?: string;
}

/**
 * Moves from exactly one group to exactly one other, so a selection that spans several groups
 * needs a request for each source. The answer has no fields, so no result for a single picture
 * comes back.
 */
export interface LibBatchMovePicToGroupMsgReq {
  src_group_id?: number;
  dst_group_id?: number;
  items?: FileItem[];
}

export type LibBatchMovePicToGroupMsgRsp = Record<never, never>;

export interface LibCreatePicGroupMsgReq {
  group_name?: string;
}

/**
 * Has the fields of a PicGroup at its top level, so the answer can be added to the list from
 * LibGetPicGroup as it is. NoteGroupAdd, by contrast, nests its new group.
 */
export interface LibCreatePicGroupMsgRsp {
  group_id?: number;
  group_name?: string;
  total_count?: number;
  file_item?: FileItem;
}

/**
 * Takes the name along with the id, as the deletion of a note group does.
 */
export interface LibDeletePicGroupMsgReq {
  group_id?: number;
  group_name?: string;
}

export type LibDeletePicGroupMsgRsp = Record<never, never>;

/**
 * The plain form of the path query; SafeBoxDirPathGet asks the same with a token, and both answer
 * with the folders of the path as items.
 */
export interface LibDirPathGetMsgReq {
  dir_key?: string;
}

export interface LibDirPathGetMsgRsp {
  items?: DirItem[];
}

/**
 * dir_list is a list of bare keys here, not of DirItem objects as in most other requests. Passing
 * folders doesn't compile; map them to their dir_key first.
 */
export interface LibGetDirDetailMsgReq {
  dir_list?: string[];
  get_all?: boolean;
}

export interface LibGetDirDetailMsgRsp {
  dir_info_list?: DirSize[];
}

export type LibGetPicGroupMsgReq = Record<never, never>;

export interface LibGetPicGroupMsgRsp {
  groups?: PicGroup[];
}

/**
 * Uses src_group_name and dst_group_name, while NoteGroupModifyMsgReq calls the first of these
 * group_name.
 */
export interface LibModPicGroupMsgReq {
  group_id?: number;
  src_group_name?: string;
  dst_group_name?: string;
}

export type LibModPicGroupMsgRsp = Record<never, never>;

/**
 * Two marks of what the caller already has go along: local_version for the paging and change_mark
 * for the state of the list. Their counterparts are in the answer, as strings that can be kept
 * unchanged.
 */
export interface LibNewPageListGetMsgReq {
  lib_id?: number;
  local_version?: string;
  count?: number;
  group_id?: number;
  sort_type?: number;
  is_desc_order?: boolean;
  change_mark?: string;
}

/**
 * May hold a full page or just the differences, which only_changes tells apart. Code that replaces
 * its list without looking at that flag would drop the entries that did not change.
 */
export interface LibNewPageListGetMsgRsp {
  /**
   * The name with its capital letters is part of the message and differs from the items of other
   * lists; a generic reader that expects items or file_list finds nothing.
   */
  FileItem_items?: FileItem[];
  finish_flag?: boolean;
  server_version?: string;
  change_mark?: string;
  only_changes?: boolean;
  /**
   * Bare ids rather than files, so an entry that has gone must be found in the caller's own list
   * by its id.
   */
  gone_ids?: string[];
}

export interface LibSetGroupCoverMsgReq {
  group_id?: number;
  pdir_key?: string;
  file_id?: string;
}

export type LibSetGroupCoverMsgRsp = Record<never, never>;

/**
 * A numbered field with a text value. RelqLogin uses a list of these in both directions, so the
 * meaning of a message lies in the numbers and not in the types.
 */
export interface LoginInfoItem {
  key?: number;
  value?: string;
}

export interface MailAddr {
  user_name?: string;
  mail_addr?: string;
}

export interface MorvaneDocsInfo {
  doc_type?: number;
}

/**
 * Both halves are optional and nothing in the type says that exactly one is set. Code that reads a
 * body has to check the half it expects.
 */
export interface MsgBody {
  ReqMsg_body?: ReqMsgBody;
  RspMsg_body?: RspMsgBody;
}

/**
 * uin and seq are the only required fields, so a head can't be built without them. Requests and
 * answers share the type: retcode and retmsg sit next to the fields of the caller, and a missing
 * retcode is undefined, not 0.
 */
export interface MsgHead {
  uin: number;
  seq: number;
  type?: number;
  cmd?: number;
  appid?: number;
  version?: number;
  clientip?: string;
  keytype?: number;
  encryptkey?: string;
  bid?: number;
  tl_openid?: string;
  user_flag?: number;
  retcode?: number;
  retmsg?: string;
}

/**
 * The text can be given as HTML or as Markdown, in two optional fields that don't exclude each
 * other. note_id is optional on the way in and comes back in the answer, where the caller should
 * take it from.
 */
export interface NoteAddMsgReq {
  note_type?: number;
  note_subtype?: number;
  note_title?: string;
  note_summary?: string;
  item_htmltext?: NoteHtmlText;
  item_markdown?: NoteMarkdown;
  group_id?: number;
  thumb_url?: string;
  note_id?: string;
}

/**
 * diff_version and note_mtime describe the saved state. NoteModify returns the same two, so a
 * client can update its copy in one place after either command.
 */
export interface NoteAddMsgRsp {
  note_id?: string;
  diff_version?: number;
  note_mtime?: number;
}

export interface NoteArticle {
  note_comment?: NoteHtmlText;
  /**
   * The spelling note_artcile_url is that of the message; a corrected name would read undefined.
   */
  note_artcile_url?: string;
  note_raw_url?: string;
}

/**
 * Everything about a note but its content, as lists need it. deleted and clear_time allow the same
 * type to describe a note in the recycle bin.
 */
export interface NoteBasicInfo {
  note_id?: string;
  note_title?: string;
  note_summary?: string;
  thumb_url?: string;
  note_type?: number;
  note_subtype?: number;
  note_ctime?: number;
  note_mtime?: number;
  star_flag?: number;
  diff_version?: number;
  note_md5?: string;
  deleted?: boolean;
  group_id?: number;
  group_name?: string;
  clear_time?: number;
}

/**
 * Deleting names several notes but gets no result for each, while NoteRecycleClear and
 * NoteRecycleRestore answer with a NoteResult list for the same kind of request.
 */
export interface NoteDeleteMsgReq {
  note_ids?: string[];
}

export type NoteDeleteMsgRsp = Record<never, never>;

/**
 * The flag says where to look, so a note from the list of NoteRecycleGet has to be asked for with
 * is_from_recycle set.
 */
export interface NoteDetailMsgReq {
  note_id?: string;
  is_from_recycle?: boolean;
}

export interface NoteDetailMsgRsp {
  item?: NoteItem;
}

export interface NoteGroupAddMsgReq {
  group_name?: string;
}

/**
 * The new group is nested in group_item. LibCreatePicGroupMsgRsp gives its group flat, so the two
 * can't share the code that reads them.
 */
export interface NoteGroupAddMsgRsp {
  group_item?: NoteGroupItem;
}

export interface NoteGroupDeleteMsgReq {
  group_id?: number;
  group_name?: string;
}

export type NoteGroupDeleteMsgRsp = Record<never, never>;

/**
 * Carries its own note_count, so after notes have moved the numbers of both groups are out of
 * date. NoteMoveToGroupMsgRsp returns only the target group.
 */
export interface NoteGroupItem {
  group_id?: number;
  group_name?: string;
  note_count?: number;
}

export type NoteGroupListMsgReq = Record<never, never>;

export interface NoteGroupListMsgRsp {
  group_items?: NoteGroupItem[];
}

/**
 * group_name is the present name and dst_group_name the wanted one. Filling in only group_name
 * compiles but names no change.
 */
export interface NoteGroupModifyMsgReq {
  group_id?: number;
  group_name?: string;
  dst_group_name?: string;
}

export interface NoteGroupModifyMsgRsp {
  group_item?: NoteGroupItem;
}

export interface NoteHtmlText {
  note_html_content?: string;
}

export interface NoteInfoRefreshMsgReq {
  note_id?: string;
}

export type NoteInfoRefreshMsgRsp = Record<never, never>;

/**
 * The content lies in one of several optional parts beside the basic info. note_type and
 * note_subtype in that info are bare numbers, so the compiler doesn't narrow the parts by them;
 * test the part itself.
 */
export interface NoteItem {
  note_basic_info?: NoteBasicInfo;
  item_htmltext?: NoteHtmlText;
  item_article?: NoteArticle;
  item_markdown?: NoteMarkdown;
  item_speech_note?: NoteSpeech;
}

export interface NoteMarkdown {
  markdown_content?: string;
}

/**
 * local_mtime tells which state the change is based on, and keep_newer is a wish for the case that
 * a newer one exists. The answer brings the new note_mtime, which should replace the kept one
 * before the next change is sent.
 */
export interface NoteModifyMsgReq {
  note_id?: string;
  local_mtime?: number;
  note_type?: number;
  note_subtype?: number;
  note_title?: string;
  note_summary?: string;
  item_htmltext?: NoteHtmlText;
  item_markdown?: NoteMarkdown;
  group_id?: number;
  thumb_url?: string;
  keep_newer?: boolean;
}

export interface NoteModifyMsgRsp {
  diff_version?: number;
  note_mtime?: number;
}

export interface NoteMoveToGroupMsgReq {
  note_ids?: string[];
  dst_group_id?: number;
}

export interface NoteMoveToGroupMsgRsp {
  /**
   * An array of results in spite of the singular name: one element for a note, with its own
   * retcode.
   */
  ret_msg?: NoteResult[];
  dst_group_item?: NoteGroupItem;
}

/**
 * One window of offset and count within a group, or without a group_id. NoteRecycleGetMsgReq has
 * the same four fields, but its answer names the list differently.
 */
export interface NotePageListGetMsgReq {
  order_type?: number;
  offset?: number;
  count?: number;
  group_id?: number;
}

export interface NotePageListGetMsgRsp {
  total_count?: number;
  items?: NoteItem[];
  finish_flag?: boolean;
}

/**
 * Goes out in NotePreUploadMsgReq and comes back in its answer in the same form, with pic_id and
 * pic_url as the fields that a fresh picture can't know beforehand.
 */
export interface NotePic {
  pic_type?: number;
  pic_size?: number;
  pic_width?: number;
  /**
   * The spelling pic_heigth belongs to the message. Written correctly, the field is an unknown
   * property of the type.
   */
  pic_heigth?: number;
  pic_md5?: string;
  pic_id?: string;
  pic_url?: string;
}

/**
 * One file but several pictures can be announced in the same request, and the answer keeps the two
 * apart in the same way.
 */
export interface NotePreUploadMsgReq {
  file?: UploadFileItem;
  pics?: NotePic[];
}

export interface NotePreUploadMsgRsp {
  file?: NoteUploadRsp;
  pics?: NotePic[];
}

export interface NoteRecycleClearMsgReq {
  note_ids?: string[];
}

export interface NoteRecycleClearMsgRsp {
  rsp_item_list?: NoteResult[];
}

export interface NoteRecycleGetMsgReq {
  order_type?: number;
  offset?: number;
  count?: number;
  group_id?: number;
}

/**
 * The list is called note_item_list here and items in NotePageListGetMsgRsp, although both hold
 * NoteItem objects. Shared paging code must be told the name.
 */
export interface NoteRecycleGetMsgRsp {
  total_count?: number;
  note_item_list?: NoteItem[];
  finish_flag?: boolean;
  change_mark?: string;
}

export interface NoteRecycleRestoreMsgReq {
  note_ids?: string[];
}

export interface NoteRecycleRestoreMsgRsp {
  rsp_item_list?: NoteResult[];
}

export interface NoteResult {
  note_id?: string;
  retcode?: number;
  retmsg?: string;
}

/**
 * The spoken text comes in frames of one string each, so the whole text is the frames joined in
 * the order of the list.
 */
export interface NoteSpeech {
  frame_list?: NoteSpeechFrame[];
  ctime?: number;
  duration?: number;
}

export interface NoteSpeechFrame {
  speech_text?: string;
}

/**
 * Like the answer to a file upload, but the file is nested in fileitem and there is a fast_flag
 * beside file_exist. The fields for the transfer, from check_key to upload_ext_info, have the same
 * names and types, so those can be handed to the same uploader.
 */
export interface NoteUploadRsp {
  fileitem?: FileItem;
  fast_flag?: boolean;
  file_exist?: boolean;
  check_key?: string;
  server_name?: string;
  server_port?: number;
  inside_upload_ip?: string;
  channel_count?: number;
  ext_channel_count?: number;
  block_size?: number;
  upload_ext_info?: string;
  https_raw_url?: string;
}

export interface Notion {
  yellow_bar?: NotionBar;
  popup?: NotionPopup;
}

/**
 * act_id is what ZyvoActCloseYellowBarMsgReq takes, so it has to be kept along with the text in
 * order to close the bar.
 */
export interface NotionBar {
  text?: string;
  act_id?: number;
}

/**
 * need_popup stands apart from popup_url; the presence of a url alone is no sign that the popup is
 * wanted.
 */
export interface NotionPopup {
  need_popup?: boolean;
  act_id?: number;
  popup_url?: string;
}

/**
 * Takes back torrent_hex, dir_name and file_list from the answer of OdAddBtTorrentFile or
 * OdAddUrlTask. The user's choice lies between the two calls: the file_list sent here may be
 * shorter than the one received.
 */
export interface OdAddBtTaskMsgReq {
  torrent_hex?: string;
  is_default_dir?: boolean;
  ppdir_key?: string;
  pdir_key?: string;
  dir_name?: string;
  file_list?: TorrentFile[];
}

export type OdAddBtTaskMsgRsp = Record<never, never>;

/**
 * The torrent goes as a string, so its bytes have to be put into a text form before the request is
 * built.
 */
export interface OdAddBtTorrentFileMsgReq {
  torrent_name?: string;
  torrent_data?: string;
}

export interface OdAddBtTorrentFileMsgRsp {
  torrent_hex?: string;
  dir_name?: string;
  file_list?: TorrentFile[];
}

export interface OdAddUrlTaskMsgReq {
  url?: string;
}

/**
 * Has either something to choose from or a task: the first three fields are those of
 * OdAddBtTorrentFileMsgRsp, and task_id is there in addition. Check for task_id before asking the
 * user about files.
 */
export interface OdAddUrlTaskMsgRsp {
  torrent_hex?: string;
  dir_name?: string;
  file_list?: TorrentFile[];
  task_id?: string;
}

export interface OdContinueTaskMsgReq {
  /**
   * An array of strings under a name that differs from task_id in OdDelTaskItem, which also takes
   * an array.
   */
  sub_task_list?: string[];
}

export type OdContinueTaskMsgRsp = Record<never, never>;

export interface OdDelTaskItemMsgReq {
  /**
   * An array despite the singular name; a single id has to be wrapped in a list.
   */
  task_id?: string[];
}

export type OdDelTaskItemMsgRsp = Record<never, never>;

export type OdGetTaskListMsgReq = Record<never, never>;

/**
 * The list comes whole: the request has no fields and the answer no finish_flag, so there is
 * nothing to page through.
 */
export interface OdGetTaskListMsgRsp {
  task_list?: TaskInfo[];
}

export interface OriginVideoPlayInfo {
  https_download_url?: string;
  download_url?: string;
  cookie_name?: string;
  cookie_value?: string;
}

/**
 * One folder with the items chosen from it. The folder's key is given once here and holds for both
 * lists.
 */
export interface PackDir {
  pdir_key?: string;
  dir_list?: DirItem[];
  file_list?: FileItem[];
}

export interface PackDownloadReq {
  pdir_list?: PackDir[];
  zip_filename?: string;
}

export interface PackDownloadRsp {
  https_download_url?: string;
  download_url?: string;
  https_server_name?: string;
  cookie_name?: string;
  cookie_value?: string;
}

/**
 * Asks for more of one entry by the numeric feed_id of a FeedItem, in contrast to the day query
 * with its string id.
 */
export interface PageGetRecentFeedDetailMsgReq {
  local_version?: string;
  load_type?: number;
  feed_id?: number;
  count?: number;
}

/**
 * The content is a FeedDetail named feed_info, the type that a FeedItem holds as feed_detail, so
 * further pages can be appended list by list.
 */
export interface PageGetRecentFeedDetailMsgRsp {
  feed_info?: FeedDetail;
  finish_flag?: boolean;
  server_version?: string;
}

export interface PdfConvertOfficeMsgReq {
  file_item?: FileItem;
  convert_type?: number;
}

export interface PdfConvertOfficeMsgRsp {
  task_id?: string;
}

export interface PdfConvertProgressMsgReq {
  task_id?: string;
}

/**
 * file_id names the result of the conversion and may be undefined while the task is still running,
 * so look at the status first.
 */
export interface PdfConvertProgressMsgRsp {
  status?: number;
  file_id?: string;
}

export interface PdfConvertTerminateMsgReq {
  task_id?: string;
}

export type PdfConvertTerminateMsgRsp = Record<never, never>;

export interface PeltoUserInfo {
  user_id?: string;
  nickname?: string;
  head_logo?: string;
}

export interface PicGroup {
  group_id?: number;
  group_name?: string;
  total_count?: number;
  file_item?: FileItem;
}

/**
 * The answer of a document preview as the safe box nests it. It uses the pair cookie_name and
 * cookie, as the other document answers do.
 */
export interface PreviewRsp {
  https_download_url?: string;
  download_url?: string;
  https_downloaddns?: string;
  cookie_name?: string;
  cookie?: string;
}

export interface PwdAddMsgReq {
  pwd_md5?: string;
}

export type PwdAddMsgRsp = Record<never, never>;

export interface PwdDeleteMsgReq {
  pwd_md5?: string;
}

export type PwdDeleteMsgRsp = Record<never, never>;

/**
 * Old and new digest in one request. Both are strings of the same kind, so swapping them compiles
 * without complaint.
 */
export interface PwdModifyMsgReq {
  old_pwd_md5?: string;
  new_pwd_md5?: string;
}

export type PwdModifyMsgRsp = Record<never, never>;

export interface PwdTokenInfo {
  token?: string;
}

/**
 * The token comes back only as an optional field, and is_get_pwd_token is how to ask for it.
 * Without the flag, don't count on pwd_token in the answer.
 */
export interface PwdVerifyMsgReq {
  pwd_md5?: string;
  is_get_pwd_token?: boolean;
}

export interface PwdVerifyMsgRsp {
  pwd_token?: string;
}

/**
 * A deleted folder with the time of deletion and a remaining time. Its size is in space, while
 * RecycleFileItem says file_size, so a sum over both lists has to read two names.
 */
export interface RecycleDirItem {
  dir_key?: string;
  dir_name?: string;
  dir_dtime?: number;
  dir_ttl?: number;
  space?: number;
  team_info?: ZyvoTeamDirInfo;
}

/**
 * Names its key recycle_dir_key, not dir_key as RecycleDirItem does. Entries of the recycle list
 * must therefore be mapped before they can be restored, although clearing takes them unchanged.
 */
export interface RecycleDirRestore {
  recycle_dir_key?: string;
  recycle_dir_name?: string;
  team_info?: ZyvoTeamDirInfo;
  batch_id?: string;
  retcode?: number;
  retmsg?: string;
}

export interface RecycleFileItem {
  file_id?: string;
  filename?: string;
  file_size?: number;
  file_dtime?: number;
  file_ttl?: number;
  abstract_url?: string;
  https_url?: string;
  team_info?: ZyvoTeamDirInfo;
}

/**
 * The file form follows the same pattern: recycle_file_id and recycle_filename must be filled from
 * file_id and filename.
 */
export interface RecycleFileRestore {
  recycle_file_id?: string;
  recycle_filename?: string;
  team_info?: ZyvoTeamDirInfo;
  batch_id?: string;
  retcode?: number;
  retmsg?: string;
}

export interface RelqLoginMsgReq {
  login_type?: number;
  info?: LoginInfoItem[];
}

export interface RelqLoginMsgRsp {
  login_type?: number;
  info?: LoginInfoItem[];
}

/**
 * Tells an upload which existing file it takes the place of. Disk uploads, shared folder uploads
 * and the uploads of notes carry it as replaced_file.
 */
export interface ReplacedFile {
  file_id?: string;
  /**
   * A list here, while the other types have a single digest as a string under this name; even one
   * digest has to be wrapped in an array.
   */
  file_sha?: string[];
  anywhere?: boolean;
  in_safebox?: boolean;
  beside?: string;
}

export interface ReqMsgBody {
  ext_req_head?: ExtReqHead;
  /**
   * A template literal as an index signature: any key that starts with ".zyvo." is allowed and its
   * value is object or undefined. A key such as ".zyvo.Example" thus compiles and "Example"
   * doesn't, and ext_req_head keeps its own type because it doesn't match the pattern. The value
   * has to be cast to the request type of the command, which the compiler can't derive from the
   * key.
   */
  [extension: `.zyvo.${string}`]: object | undefined;
}

/**
 * The same shape as ReqMsgBody, so only the place within MsgBody tells a request body from an
 * answer body.
 */
export interface RspMsgBody {
  ext_req_head?: ExtReqHead;
  [extension: `.zyvo.${string}`]: object | undefined;
}

/**
 * An answer refers to its question by ques_id and step_id, the two fields it has in common with
 * SafeQuestion. The text of the question is not sent back.
 */
export interface SafeAnswer {
  ques_id?: number;
  step_id?: number;
  answer?: string;
}

export type SafeBoxCheckStatusMsgReq = Record<never, never>;

/**
 * Tells where the safe box lies and whether it can be opened now. The keys are spelled
 * safe_box_pdirkey and safe_box_dirkey, without the underscore that other types put before "key".
 */
export interface SafeBoxCheckStatusMsgRsp {
  safe_box_pdirkey?: string;
  safe_box_dirkey?: string;
  pwd_fail_limit?: boolean;
  pwd_retry_cnt?: number;
  need_notice?: boolean;
}

export interface SafeBoxCheckVerifyCodeMsgReq {
  verify_type?: number;
  verify_id?: string;
  verify_code?: string;
}

export type SafeBoxCheckVerifyCodeMsgRsp = Record<never, never>;

/**
 * The usual wrapping in the safe box: the plain request as safe_req and the token beside it. The
 * answer has a safe_token of its own, so a caller should keep the latest token it got for the next
 * command.
 */
export interface SafeBoxDirAttrModifyMsgReq {
  safe_req?: DirRenameReq;
  safe_token?: string;
}

/**
 * The body is Empty, so the token is the only thing to read here.
 */
export interface SafeBoxDirAttrModifyMsgRsp {
  safe_rsp?: Empty;
  safe_token?: string;
}

export interface SafeBoxDirBatchListMsgReq {
  safe_req?: DirBatchListReq;
  safe_token?: string;
}

export interface SafeBoxDirBatchListMsgRsp {
  safe_rsp?: DirBatchListRsp;
  safe_token?: string;
  change_mark?: string;
}

/**
 * An exception to the wrapping: the fields lie flat beside safe_token, and there is no ppdir_key
 * as in the other requests that create a folder. The answer does wrap its DirItem in safe_rsp.
 */
export interface SafeBoxDirCreateMsgReq {
  pdir_key?: string;
  dir_name?: string;
  safe_token?: string;
  file_exist_option?: number;
}

export interface SafeBoxDirCreateMsgRsp {
  safe_rsp?: DirItem;
  safe_token?: string;
}

export interface SafeBoxDirFileBatchDelMsgReq {
  safe_req?: ItemBatchReq;
  safe_token?: string;
}

export interface SafeBoxDirFileBatchDelMsgRsp {
  safe_rsp?: ItemBatchRsp;
  safe_token?: string;
}

export interface SafeBoxDirFileBatchMoveMsgReq {
  safe_req?: ItemMoveReq;
  safe_token?: string;
}

export interface SafeBoxDirFileBatchMoveMsgRsp {
  safe_rsp?: ItemBatchRsp;
  safe_token?: string;
}

/**
 * Flat in both directions, with the token beside the key and beside the items. Code that unwraps
 * safe_rsp for each safe box command would find nothing here.
 */
export interface SafeBoxDirPathGetMsgReq {
  dir_key?: string;
  safe_token?: string;
}

export interface SafeBoxDirPathGetMsgRsp {
  items?: DirItem[];
  safe_token?: string;
}

export interface SafeBoxFileBatchDownloadMsgReq {
  safe_req?: FileDownloadReq;
  safe_token?: string;
}

export interface SafeBoxFileBatchDownloadMsgRsp {
  safe_rsp?: FileDownloadRsp;
  safe_token?: string;
}

/**
 * The request is a whole FileItem instead of a type made for previews, so a file from a listing
 * can be passed on directly.
 */
export interface SafeBoxFileDocPreviewMsgReq {
  safe_req?: FileItem;
  safe_token?: string;
}

export interface SafeBoxFileDocPreviewMsgRsp {
  safe_rsp?: PreviewRsp;
  safe_token?: string;
}

export interface SafeBoxFilePackDownloadMsgReq {
  safe_req?: PackDownloadReq;
  safe_token?: string;
}

export interface SafeBoxFilePackDownloadMsgRsp {
  safe_rsp?: PackDownloadRsp;
  safe_token?: string;
}

export interface SafeBoxFileRenameMsgReq {
  safe_req?: FileRenameReq;
  safe_token?: string;
}

export interface SafeBoxFileRenameMsgRsp {
  safe_rsp?: Empty;
  safe_token?: string;
}

export interface SafeBoxGetSafeQuestionMsgReq {
  get_all_question?: boolean;
}

export interface SafeBoxGetSafeQuestionMsgRsp {
  questions?: SafeQuestion[];
}

export type SafeBoxGetSafeStrategyMsgReq = Record<never, never>;

export interface SafeBoxGetSafeStrategyMsgRsp {
  safe_strategy?: SafeStrategy;
}

/**
 * Needs no safe_token: things can be put in without opening the box. No target can be given
 * either, so a choice of folder takes a second step, SafeBoxDirFileBatchMove.
 */
export interface SafeBoxMoveInMsgReq {
  dir_list?: DirItem[];
  file_list?: FileItem[];
}

export interface SafeBoxMoveInMsgRsp {
  dir_list?: DirResult[];
  file_list?: FileResult[];
}

/**
 * Reuses ItemMoveReq, so source and target are explicit and a token goes along. The results are in
 * safe_rsp here, while moving in gives them at the top level.
 */
export interface SafeBoxMoveOutMsgReq {
  safe_req?: ItemMoveReq;
  safe_token?: string;
}

export interface SafeBoxMoveOutMsgRsp {
  safe_rsp?: ItemBatchRsp;
  safe_token?: string;
}

export interface SafeBoxPasswordModMsgReq {
  old_safe_key?: string;
  new_safe_key?: string;
}

export type SafeBoxPasswordModMsgRsp = Record<never, never>;

/**
 * Sets the password together with the ways to recover it, and serves for a reset too, marked by
 * reset_password. The answer brings a safe_token, whereas changing a password with
 * SafeBoxPasswordMod returns none.
 */
export interface SafeBoxPasswordSetMsgReq {
  safe_key?: string;
  safe_strategy?: SafeStrategy;
  items?: SafeAnswer[];
  reset_password?: boolean;
}

export interface SafeBoxPasswordSetMsgRsp {
  safe_token?: string;
}

export interface SafeBoxPasswordVerifyMsgReq {
  safe_key?: string;
}

/**
 * A wrong password is not necessarily an error of the command: is_correct has to be checked before
 * the token is used. fail_retry_count can be undefined, so test for that before showing a number.
 */
export interface SafeBoxPasswordVerifyMsgRsp {
  is_correct?: boolean;
  safe_token?: string;
  fail_retry_count?: number;
}

export type SafeBoxPublicKeyGetMsgReq = Record<never, never>;

export interface SafeBoxPublicKeyGetMsgRsp {
  public_key?: string;
}

/**
 * The old token goes in as local_safe_token and the new one comes back as refresh_safe_token;
 * neither has the name safe_token that the other messages use.
 */
export interface SafeBoxRefreshTokenMsgReq {
  local_safe_token?: string;
}

export interface SafeBoxRefreshTokenMsgRsp {
  refresh_safe_token?: string;
}

export interface SafeBoxSendVerifyCodeMsgReq {
  verify_type?: number;
  verify_id?: string;
  is_reset_pwd?: boolean;
}

export type SafeBoxSendVerifyCodeMsgRsp = Record<never, never>;

export interface SafeBoxSetSafeStrategyMsgReq {
  safe_key?: string;
  safe_strategy?: SafeStrategy;
}

/**
 * The strategy comes back after it has been set, in the type that SafeBoxGetSafeStrategy returns,
 * so the caller can store the answer instead of asking again.
 */
export interface SafeBoxSetSafeStrategyMsgRsp {
  safe_strategy?: SafeStrategy;
}

export interface SafeBoxVerifySafeQuestionMsgReq {
  items?: SafeAnswer[];
}

/**
 * The same three fields as the answer to a password: right answers to the questions also lead to a
 * token, and both can be handled by the same code.
 */
export interface SafeBoxVerifySafeQuestionMsgRsp {
  is_correct?: boolean;
  safe_token?: string;
  fail_retry_count?: number;
}

export interface SafeQuestion {
  ques_id?: number;
  step_id?: number;
  question?: string;
}

/**
 * verify_type says which way is chosen, while phone, mail and questions each have a field of their
 * own. The compiler doesn't tie the number to the field.
 */
export interface SafeStrategy {
  verify_type?: number;
  phone_item?: SafeVerifyItem;
  mail_item?: SafeVerifyItem;
  items?: SafeAnswer[];
}

export interface SafeVerifyItem {
  verify_id?: string;
  verify_code?: string;
}

export interface SearchHighLightInfo {
  summary?: string;
}

/**
 * One optional field for each kind of hit, with type as a plain number beside them. As the
 * compiler doesn't narrow by it, check the item that you are going to read.
 */
export interface SearchResult {
  type?: number;
  search_high_light_info?: SearchHighLightInfo;
  file_item?: FileItem;
  dir_item?: DirItem;
  note_item?: NoteItem;
}

/**
 * Nests the folder listing under a long name of its own, with the owner beside it. The paging is
 * that of DirListReqItem, deep inside the nested request.
 */
export interface ShareDirAllListMsgReq {
  disk_dir_batch_list_msg_req?: DirBatchListReq;
  owner?: ShareDirOwner;
}

export interface ShareDirAllListMsgRsp {
  disk_dir_batch_list_msg_rsp?: DirBatchListRsp;
  server_version?: string;
}

export interface ShareDirDirCreateMsgReq {
  dir_name?: string;
  dir_desc?: string;
  dir_type?: number;
}

export interface ShareDirDirCreateMsgRsp {
  dir?: ShareDirRecord;
}

export interface ShareDirDirDeleteMsgReq {
  dir_key?: string;
  pdir_key?: string;
  owner?: ShareDirOwner;
}

export type ShareDirDirDeleteMsgRsp = Record<never, never>;

export interface ShareDirDirFileBatchDeleteMsgReq {
  dir_list?: DirItem[];
  file_list?: FileItem[];
  owner?: ShareDirOwner;
}

export interface ShareDirDirFileBatchDeleteMsgRsp {
  dir_list?: DirResult[];
  file_list?: FileResult[];
}

/**
 * Copies from the user's own disk into a shared folder. The shared side is described twice, by
 * dst_owner_uin and by the owner object.
 */
export interface ShareDirDirFileCopyFromZyvoMsgReq {
  src_pdir_key?: string;
  src_ppdir_key?: string;
  dir_list?: DirItem[];
  file_list?: FileItem[];
  dst_pdir_key?: string;
  dst_ppdir_key?: string;
  dst_owner_uin?: number;
  owner?: ShareDirOwner;
}

export interface ShareDirDirFileCopyFromZyvoMsgRsp {
  dir_list?: DirResult[];
  file_list?: FileResult[];
}

/**
 * The way back has no dst_owner_uin; owner again describes the shared folder, which is the source
 * this time and no longer the target.
 */
export interface ShareDirDirFileCopyToZyvoMsgReq {
  src_pdir_key?: string;
  src_ppdir_key?: string;
  dir_list?: DirItem[];
  file_list?: FileItem[];
  dst_pdir_key?: string;
  dst_ppdir_key?: string;
  owner?: ShareDirOwner;
}

export interface ShareDirDirFileCopyToZyvoMsgRsp {
  dir_list?: DirResult[];
  file_list?: FileResult[];
}

/**
 * Leaving takes a uin directly and no ShareDirOwner, unlike deleting the folder, which takes the
 * owner object.
 */
export interface ShareDirDirLeaveMsgReq {
  dir_key?: string;
  uin?: number;
}

export type ShareDirDirLeaveMsgRsp = Record<never, never>;

export interface ShareDirDirListMsgReq {
  load_type?: number;
}

export interface ShareDirDirListMsgRsp {
  dir_list?: ShareDirRecord[];
}

export interface ShareDirDirModifyMsgReq {
  dir_name?: string;
  dir_desc?: string;
  dir_type?: number;
  dir_key?: string;
  owner?: ShareDirOwner;
}

export interface ShareDirDirModifyMsgRsp {
  dir?: ShareDirRecord;
}

export interface ShareDirFileAbsMsgReq {
  file_id?: string;
  pdir_key?: string;
  owner?: ShareDirOwner;
}

export interface ShareDirFileAbsMsgRsp {
  https_download_url?: string;
  download_url?: string;
  https_downloaddns?: string;
  cookie_name?: string;
  cookie?: string;
}

export interface ShareDirFileBatchDownloadMsgReq {
  file_list?: FileItem[];
  download_type?: number;
  owner?: ShareDirOwner;
}

export interface ShareDirFileBatchDownloadMsgRsp {
  file_list?: DownloadItem[];
}

/**
 * Covers both kinds of item in one request: modify_type is a number, and dir_key and file_id are
 * both optional. The names are called dst_filename and src_filename even when the item is a
 * folder.
 */
export interface ShareDirFileModifyMsgReq {
  ppdir_key?: string;
  pdir_key?: string;
  modify_type?: number;
  dst_filename?: string;
  src_filename?: string;
  owner?: ShareDirOwner;
  dir_key?: string;
  file_id?: string;
}

export type ShareDirFileModifyMsgRsp = Record<never, never>;

/**
 * Compared with DiskFileUploadMsgReq it lacks file_md5 and file_data and adds owner and
 * batch_info. An object built for one isn't complete for the other, though the shared fields have
 * the same types.
 */
export interface ShareDirFileUploadMsgReq {
  ppdir_key?: string;
  pdir_key?: string;
  filename?: string;
  file_sha?: string;
  file_size?: number;
  file_exist_option?: number;
  file_attr_mtime?: number;
  owner?: ShareDirOwner;
  batch_info?: BatchInfo;
  ext_info?: ItemExtInfo;
  file_id?: string;
  replaced_file?: ReplacedFile;
  upload_id?: string;
}

export interface ShareDirFileUploadMsgRsp {
  check_key?: string;
  file_exist?: boolean;
  file_id?: string;
  filename?: string;
  file_ctime?: number;
  file_mtime?: number;
  file_version?: number;
  server_name?: string;
  server_port?: number;
  inside_upload_ip?: string;
  channel_count?: number;
  ext_channel_count?: number;
  block_size?: number;
  upload_ext_info?: string;
  pdir_key?: string;
}

export interface ShareDirOpInfo {
  create_time?: number;
  desc?: string;
}

/**
 * Names a shared folder by the uin of its owner and the key of its root. The requests on the
 * content of shared folders carry it, because the keys within such a folder don't say whose folder
 * it is.
 */
export interface ShareDirOwner {
  share_root_dir_uin?: number;
  share_root_dir_key?: string;
}

export interface ShareDirPkgDownloadMsgReq {
  pdir_list?: PackDir[];
  zip_filename?: string;
  owner?: ShareDirOwner;
}

export interface ShareDirPkgDownloadMsgRsp {
  https_download_url?: string;
  download_url?: string;
  https_server_name?: string;
  cookie_name?: string;
  cookie_value?: string;
}

/**
 * The folder itself is nested in dir_item, so its key and name are one level deeper than in
 * ordinary lists. user_count may be larger than user_list, which needn't hold everybody.
 */
export interface ShareDirRecord {
  dir_item?: DirItem;
  create_user?: ShareDirUser;
  dir_desc?: string;
  file_count?: number;
  user_count?: number;
  user_list?: ShareDirUser[];
  dir_type?: number;
  recent_op_info?: ShareDirOpInfo;
  /**
   * A number and not a boolean; compare it as a number or rely on its truthiness, since a
   * comparison with true doesn't compile.
   */
  has_red_dot?: number;
  top_flag?: number;
}

export interface ShareDirSubDirCreateMsgReq {
  pdir_key?: string;
  ppdir_key?: string;
  dir_name?: string;
  owner?: ShareDirOwner;
  batch_info?: BatchInfo;
  file_exist_option?: number;
}

export interface ShareDirSubDirCreateMsgRsp {
  dir_key?: string;
  pdir_key?: string;
  ppdir_key?: string;
  dir_name?: string;
  dir_ctime?: number;
  dir_mtime?: number;
  dir_attr?: number;
  dir_detail_info?: DirDetailInfo;
  ext_info?: ItemExtInfo;
  zyvo_team_dir_info?: ZyvoTeamDirInfo;
  owner_uin?: number;
  dir_status?: number;
}

export interface ShareDirUser {
  uin?: number;
  nickname?: string;
  logo?: string;
  https_logo?: string;
}

/**
 * A folder or a file of a share in one type, with the fields of both. Which one it is shows only
 * in the key that is set, dir_key or file_id, because there is no field for the kind.
 */
export interface ShareEntry {
  dir_key?: string;
  dir_name?: string;
  dir_ctime?: number;
  dir_mtime?: number;
  file_id?: string;
  filename?: string;
  file_size?: number;
  file_sha?: string;
  file_ctime?: number;
  file_mtime?: number;
  pdir_key?: string;
  ppdir_key?: string;
  ext_info?: ItemExtInfo;
}

/**
 * One share with its links, limits and counters. ZyvoShareAddV2MsgRsp has all of these fields and
 * editUrl besides, so a new share can be put into the list from ZyvoShareList as it came.
 */
export interface ShareItem {
  share_key?: string;
  share_name?: string;
  raw_url?: string;
  short_url?: string;
  create_time?: number;
  share_time?: number;
  result?: number;
  result_msg?: string;
  type?: number;
  share_pwd?: string;
  remain_time?: number;
  zyvo_share_auth_info?: ZyvoShareAuthInfo;
  top_auth_level?: number;
  dir_count?: number;
  file_count?: number;
  view_cnt?: number;
  down_cnt?: number;
  store_cnt?: number;
  share_flag?: number;
  hot_share_flag?: number;
  thumb_url?: string;
  share_icon?: string;
  edit_file_item?: FileItem;
}

export interface ShareVisitor {
  nickname?: string;
  head_logo_url?: string;
  op_time?: number;
}

export interface SpaceCleanInfoMsg {
  user_status?: number;
  left_cleaning_days?: number;
  apply_delay_count?: number;
  cleaning_start_time?: number;
  space_recycle?: SpaceRecycleMsg;
}

export interface SpaceInfo {
  used_space?: number;
  total_space?: number;
}

export interface SpaceRecycleMsg {
  need_to_recycle?: boolean;
  recycle_start_time?: number;
}

/**
 * A task has its own retcode and retmsg, which are about the task and not about the query that
 * listed it. current_size over task_size gives the progress, but a task_size of 0 or undefined has
 * to be caught first.
 */
export interface TaskInfo {
  task_id?: string;
  task_name?: string;
  task_size?: number;
  current_size?: number;
  task_status?: number;
  create_time?: number;
  retcode?: number;
  retmsg?: string;
  task_status_desc?: string;
  dir_path?: string;
  pdir_key?: string;
  file_id?: string;
}

export interface TeamData {
  team_name?: string;
  creater_uin?: number;
  creater_name?: string;
  mail_addr?: string;
  phone_number?: string;
  view_watermark_flag?: boolean;
  share_watermark_flag?: boolean;
  used_space?: number;
  total_space?: number;
  member_num?: number;
  max_member_num?: number;
  expired_time?: number;
}

/**
 * Who can do what in a folder, sorted into one list for each level. The two "sight" lists hold a
 * UserBrief without an auth_level; together with dst_pdir_key of the request they describe a
 * change of place.
 */
export interface TeamDirBasicInfo {
  dir_key?: string;
  manager_info_list?: TeamDirUser[];
  can_edit_member_info_list?: TeamDirUser[];
  can_upload_member_info_list?: TeamDirUser[];
  can_read_member_info_list?: TeamDirUser[];
  gaining_sight_list?: UserBrief[];
  losing_sight_list?: UserBrief[];
  team_manager_info_list?: TeamDirUser[];
}

/**
 * Stands for a single member or for a whole group, which is why it has the fields of both. Use
 * type or the id that is set to tell them apart before counting people: a group counts
 * group_member_num of them.
 */
export interface TeamDirUser {
  type?: number;
  member_group_id?: number;
  member_group_name?: string;
  group_member_num?: number;
  member_uin?: number;
  record_name?: string;
  logo?: string;
  auth_level?: number;
}

export interface TeamGroupItem {
  member_group_id?: number;
  member_group_name?: string;
  member_num?: number;
  auth_level?: number;
}

/**
 * team_name occurs here and again inside team_data, so code that changes the name of a team must
 * update both places. The folder fields at the end have the names used in DirItem.
 */
export interface TeamItem {
  team_uin?: number;
  team_name?: string;
  manager_uin?: number;
  manager_name?: string;
  record_name?: string;
  team_data?: TeamData;
  can_change_watermark?: boolean;
  dir_key?: string;
  pdir_key?: string;
  ppdir_key?: string;
  dir_name?: string;
  zyvo_team_dir_info?: ZyvoTeamDirInfo;
}

/**
 * group_id_list links a member to the groups of the same answer, by member_group_id of
 * TeamGroupItem. A member can be in several groups or in none.
 */
export interface TeamMemberItem {
  member_uin?: number;
  record_name?: string;
  inviter_uin?: number;
  join_time?: number;
  auth_level?: number;
  logo?: string;
  is_creater?: boolean;
  group_id_list?: number[];
  old_auth_level?: number;
  auth_change_time?: number;
}

/**
 * to_be_processed marks a notice that waits for a decision, and processed_result holds its
 * outcome. op_processor_info names a second person beside op_user_info and can be undefined as
 * long as nobody has decided.
 */
export interface TeamNotice {
  notice_id?: number;
  notice_type?: number;
  notice_desc?: string;
  notice_mtime?: number;
  to_be_processed?: boolean;
  processed_result?: number;
  op_user_info?: UserBrief;
  op_processor_info?: UserBrief;
  dir_key?: string;
}

/**
 * The lists may hold only a part of the items concerned; dir_file_count is the number to show.
 * ZyvoPageGetRecordDetailList fetches the rest by record_id.
 */
export interface TeamRecord {
  record_id?: number;
  op_user_info?: UserBrief;
  op_type?: number;
  op_type_desc?: string;
  lib_type_desc?: string;
  record_desc?: string;
  sub_record_desc?: string;
  is_dir_chain_valid?: boolean;
  dir_chain_info?: DirChainInfo;
  record_ctime?: number;
  dir_file_count?: number;
  dir_list?: DirItem[];
  file_list?: FileItem[];
}

export interface TeamRecordDetail {
  dir_list?: DirItem[];
  file_list?: FileItem[];
}

export interface TerminalInfo {
  max_task_number?: number;
  max_linker_number?: number;
  max_download_speed?: number;
  recycle_valid_period?: number;
  max_upload_task_number?: number;
}

/**
 * Two plain numbers without a declared unit. Both are optional, so the type also allows an
 * interval that is open on one side.
 */
export interface TimeInterval {
  begin_time?: number;
  end_time?: number;
}

export interface TlGetUidMsgReq {
  openid?: string;
  op_type?: number;
}

export interface TlGetUidMsgRsp {
  tl_uid?: number;
}

export interface TlLoginTicketGetMsgReq {
  openid?: string;
  uin?: number;
}

export interface TlLoginTicketGetMsgRsp {
  ticket?: string;
  key_type?: number;
}

/**
 * Tokens from several kinds of sign-in share this one type, with token_type as a number to tell
 * them apart. Expect only some of the fields to be set.
 */
export interface TokenInfo {
  token_type?: number;
  openid?: string;
  openkey?: string;
  access_token?: string;
  refresh_token?: string;
  open_appid?: string;
  /**
   * The spelling plantform is that of the message and must be kept for the value to arrive.
   */
  plantform?: string;
  login_key_value?: string;
  login_key_type?: number;
  nick_name?: string;
  head_logo?: string;
  pwd_token?: string;
}

/**
 * torrent_index identifies the file within its torrent; keep it when the user's choice is sent
 * back, since the position in a shortened list is no longer the same.
 */
export interface TorrentFile {
  torrent_index?: number;
  filesize?: number;
  filename?: string;
  file_path?: string;
}

export interface UploadFileItem {
  ppdir_key?: string;
  pdir_key?: string;
  file_id?: string;
  file_size?: number;
  filename?: string;
  file_sha?: string;
  file_md5?: string;
  file_exist_option?: number;
  file_attr_mtime?: number;
  ext_info?: ItemExtInfo;
  replaced_file?: ReplacedFile;
  upload_id?: string;
}

export interface UploadRsp {
  check_key?: string;
  file_exist?: boolean;
  file_id?: string;
  filename?: string;
  file_ctime?: number;
  file_mtime?: number;
  file_version?: number;
  server_name?: string;
  server_port?: number;
  inside_upload_ip?: string;
  channel_count?: number;
  ext_channel_count?: number;
  block_size?: number;
  upload_ext_info?: string;
  pdir_key?: string;
}

export interface UserBrief {
  uin?: number;
  nickname?: string;
  logo?: string;
}

export interface ZyvoActCloseYellowBarMsgReq {
  act_id?: number;
}

export type ZyvoActCloseYellowBarMsgRsp = Record<never, never>;

export type ZyvoActGetNotionMsgReq = Record<never, never>;

export interface ZyvoActGetNotionMsgRsp {
  notion?: Notion;
}

export interface ZyvoActHotShareListMsgReq {
  is_get_detail?: boolean;
}

export interface ZyvoActHotShareListMsgRsp {
  item?: ShareItem[];
}

/**
 * Clearing everything goes with latest_notice_id, so that the request can say up to which notice
 * the user has seen the list. For single notices the id list is the field to fill.
 */
export interface ZyvoDelNoticeItemMsgReq {
  notice_id_list?: number[];
  is_clear_all?: boolean;
  latest_notice_id?: number;
}

export type ZyvoDelNoticeItemMsgRsp = Record<never, never>;

export interface ZyvoDocGetDocKeyMsgReq {
  pdir_key?: string;
  file_id?: string;
  share_type?: number;
}

export interface ZyvoDocGetDocKeyMsgRsp {
  doc_item?: DocItem;
}

export interface ZyvoDocNewExMsgReq {
  type?: number;
  ppdir_key?: string;
  pdir_key?: string;
  filename?: string;
}

export interface ZyvoDocNewExMsgRsp {
  doc_item?: DocItem;
}

export type ZyvoGetUnreadNoticeCountMsgReq = Record<never, never>;

/**
 * Two separate counts: a notice can have been read and still wait for a decision, so one can't be
 * derived from the other.
 */
export interface ZyvoGetUnreadNoticeCountMsgRsp {
  unread_notice_count?: number;
  unprocessed_notice_count?: number;
}

export interface ZyvoInboxAccessPolicySetMsgReq {
  inbox_key?: string;
  is_close_inbox?: boolean;
  expired_time?: number;
}

export type ZyvoInboxAccessPolicySetMsgRsp = Record<never, never>;

export interface ZyvoInboxAddMsgReq {
  dir_item?: DirItem;
}

export interface ZyvoInboxAddMsgRsp {
  inbox_key?: string;
  raw_url?: string;
  is_close_inbox?: boolean;
  expired_time?: number;
}

export interface ZyvoInboxInfoGetMsgReq {
  dir_item?: DirItem;
}

export interface ZyvoInboxInfoGetMsgRsp {
  inbox_info?: InboxInfo;
}

export interface ZyvoLanguageInfo {
  language_type?: number;
}

/**
 * Pages by local_version, where ZyvoPageGetRecordListMsgReq uses start and count. The two lists
 * hold the same TeamRecord, but their paging can't be shared.
 */
export interface ZyvoPageGetDirRecordListMsgReq {
  local_version?: string;
  count?: number;
  load_type?: number;
  dir_item?: DirItem;
}

export interface ZyvoPageGetDirRecordListMsgRsp {
  record_list?: TeamRecord[];
  server_version?: string;
  finish_flag?: boolean;
}

export interface ZyvoPageGetNoticeListMsgReq {
  local_version?: string;
  count?: number;
  load_type?: number;
}

export interface ZyvoPageGetNoticeListMsgRsp {
  notice_list?: TeamNotice[];
  server_version?: string;
  finish_flag?: boolean;
}

export interface ZyvoPageGetRecordDetailListMsgReq {
  record_id?: number;
  start?: number;
  count?: number;
  load_type?: number;
}

/**
 * The request counts by start, yet the answer has a finish_flag and a server_version rather than a
 * total. Go on until finish_flag is set.
 */
export interface ZyvoPageGetRecordDetailListMsgRsp {
  record_detail?: TeamRecordDetail;
  server_version?: string;
  finish_flag?: boolean;
}

/**
 * The filters are optional and can be combined. When one of them changes, start has to go back to
 * 0, as the position belongs to the filtered list.
 */
export interface ZyvoPageGetRecordListMsgReq {
  start?: number;
  count?: number;
  key_word?: string;
  time_interval?: TimeInterval;
  op_type_list?: number[];
}

export interface ZyvoPageGetRecordListMsgRsp {
  record_list?: TeamRecord[];
  total_count?: number;
}

export interface ZyvoProcessNoticeItemMsgReq {
  notice_id?: number;
  read_flag?: number;
}

export type ZyvoProcessNoticeItemMsgRsp = Record<never, never>;

/**
 * Folders and files are objects here, but note_list holds bare strings, so notes have to be mapped
 * to their ids. node_list differs from it by a single letter and has the same type; a slip
 * wouldn't be noticed by the compiler.
 */
export interface ZyvoShareAddV2MsgReq {
  share_name?: string;
  dir_list?: DirItem[];
  file_list?: FileItem[];
  note_list?: string[];
  node_list?: string[];
  share_type?: number;
  is_editable?: boolean;
  zyvo_share_auth_info?: ZyvoShareAuthInfo;
}

export interface ZyvoShareAddV2MsgRsp {
  share_key?: string;
  share_name?: string;
  raw_url?: string;
  short_url?: string;
  create_time?: number;
  share_time?: number;
  result?: number;
  result_msg?: string;
  type?: number;
  share_pwd?: string;
  remain_time?: number;
  zyvo_share_auth_info?: ZyvoShareAuthInfo;
  top_auth_level?: number;
  dir_count?: number;
  file_count?: number;
  view_cnt?: number;
  down_cnt?: number;
  store_cnt?: number;
  share_flag?: number;
  hot_share_flag?: number;
  thumb_url?: string;
  share_icon?: string;
  edit_file_item?: FileItem;
  /**
   * Written in camel case, unlike the other fields, and the one field that a ShareItem doesn't
   * have.
   */
  editUrl?: string;
}

/**
 * The password is called pass_word here, share_pwd in a ShareItem and pwd in the requests on a
 * share. Since all are optional strings, an object literal of the wrong form is caught only by its
 * unknown name.
 */
export interface ZyvoShareAuthInfo {
  auth_level?: number;
  pass_word?: string;
  limit_visit_count?: number;
  expired_time?: number;
  remain_time?: number;
}

export interface ZyvoShareBatchDownloadMsgReq {
  file_list?: FileItem[];
  download_type?: number;
  file_owner?: number;
  pwd?: string;
  share_key?: string;
}

export interface ZyvoShareBatchDownloadMsgRsp {
  file_list?: DownloadItem[];
}

export interface ZyvoShareCompressedFileListGetMsgReq {
  share_key?: string;
  pwd?: string;
  file_preview_compressed_file_list_get_msgreq?: ArchiveListReq;
}

export interface ZyvoShareCompressedFileListGetMsgRsp {
  file_preview_compressed_file_list_get_msgrsp?: ArchiveListRsp;
}

/**
 * Wraps ArchiveProgressReq in a field with a long lower-case name that ends in msgreq; the
 * answer's field ends in msgrsp. The share_key and pwd must be sent with each query, not just with
 * the first.
 */
export interface ZyvoShareCompressedFileProgressQueryMsgReq {
  share_key?: string;
  pwd?: string;
  file_preview_compressed_file_progress_query_msgreq?: ArchiveProgressReq;
}

export interface ZyvoShareCompressedFileProgressQueryMsgRsp {
  file_preview_compressed_file_progress_query_msgrsp?: ArchiveProgressRsp;
}

export interface ZyvoShareDeleteMsgReq {
  share_key_list?: string[];
}

export type ZyvoShareDeleteMsgRsp = Record<never, never>;

export interface ZyvoShareDirListMsgReq {
  dir_key?: string;
  dir_name?: string;
  start?: number;
  count?: number;
  get_abstract_url?: boolean;
  share_key?: string;
  is_whole?: boolean;
}

export interface ZyvoShareDirListMsgRsp {
  dir_list?: DirItem[];
  file_list?: FileItem[];
  finish_flag?: boolean;
}

export interface ZyvoShareGetRecordMsgReq {
  share_key?: string;
}

export interface ZyvoShareGetRecordMsgRsp {
  file?: FileItem;
}

/**
 * Pages by offset and size, and the answer says item, total and done where other lists say items,
 * total_count and finish_flag.
 */
export interface ZyvoShareListMsgReq {
  offset?: number;
  size?: number;
  order?: number;
}

export interface ZyvoShareListMsgRsp {
  item?: ShareItem[];
  total?: number;
  done?: boolean;
  private_num?: number;
  expired_time_link_count?: number;
  change_mark?: string;
}

export interface ZyvoShareModifyMsgReq {
  share_key?: string;
  zyvo_share_auth_info?: ZyvoShareAuthInfo;
}

/**
 * remain_time occurs at the top level and again inside zyvo_share_auth_info; the type doesn't say
 * that the two agree.
 */
export interface ZyvoShareModifyMsgRsp {
  zyvo_share_auth_info?: ZyvoShareAuthInfo;
  remain_time?: number;
}

export interface ZyvoSharePartDownloadMsgReq {
  download_type?: number;
  share_key?: string;
  file_list?: FileItem[];
}

/**
 * Though the request takes a list of files, the answer describes a single one in flat fields.
 * Playing has its own cloud_play_retcode, so a film may be downloadable while it can't be played.
 */
export interface ZyvoSharePartDownloadMsgRsp {
  cloud_play_retcode?: number;
  https_cloud_play_url?: string;
  cloud_play_url?: string;
  https_download_url?: string;
  download_url?: string;
  dl_proxy_https_cos_path?: string;
  file_size?: number;
  cookie_name?: string;
  cookie_value?: string;
  watermark?: string;
}

/**
 * Names a share and a target folder but no single items; is_save_all is the only statement on the
 * extent. The saving goes on after the answer, so its end has to be asked for with the
 * save_session_key.
 */
export interface ZyvoSharePartSaveDataMsgReq {
  share_key?: string;
  pwd?: string;
  dst_ppdir_key?: string;
  dst_pdir_key?: string;
  is_save_all?: boolean;
}

export interface ZyvoSharePartSaveDataMsgRsp {
  save_session_key?: string;
}

export interface ZyvoSharePwdCreateMsgReq {
  share_key?: string;
  share_pwd?: string;
}

export type ZyvoSharePwdCreateMsgRsp = Record<never, never>;

export interface ZyvoSharePwdDeleteMsgReq {
  share_key?: string;
}

export type ZyvoSharePwdDeleteMsgRsp = Record<never, never>;

export interface ZyvoSharePwdModifyMsgReq {
  /**
   * share_new_pwd replaces the share_pwd of the request that creates a password; the old password
   * is not asked for.
   */
  share_key?: string;
  share_new_pwd?: string;
}

export type ZyvoSharePwdModifyMsgRsp = Record<never, never>;

export interface ZyvoShareSaveProgressQueryMsgReq {
  save_session_key?: string;
}

export interface ZyvoShareSaveProgressQueryMsgRsp {
  status?: number;
}

/**
 * There is an offset but no count, and the offset is the same for whichever list type selects.
 */
export interface ZyvoShareTraceInfoListMsgReq {
  share_key?: string;
  type?: number;
  offset?: number;
}

export interface ZyvoShareTraceInfoListMsgRsp {
  view_user_list?: ShareVisitor[];
  download_user_list?: ShareVisitor[];
  upload_user_list?: ShareVisitor[];
  finish_flag?: boolean;
}

export interface ZyvoShareViewMsgReq {
  share_key?: string;
  share_pwd?: string;
}

/**
 * need_pwd has to be looked at before file_list: without the right password there may be nothing
 * to show. The entries are of type ShareEntry, not FileItem, so they include folders.
 */
export interface ZyvoShareViewMsgRsp {
  need_pwd?: boolean;
  share_nick_name?: string;
  share_head_image_url?: string;
  pwd?: string;
  file_list?: ShareEntry[];
  share_key?: string;
  is_share_owner?: boolean;
}

export interface ZyvoTeamDirAttrModifyMsgReq {
  ppdir_key?: string;
  pdir_key?: string;
  dir_key?: string;
  dst_dir_name?: string;
  src_dir_name?: string;
}

export type ZyvoTeamDirAttrModifyMsgRsp = Record<never, never>;

/**
 * Asks about several folders at once and can name a target folder, for which the answer has lists
 * of those who gain or lose sight of them.
 */
export interface ZyvoTeamDirBasicInfoBatchGetMsgReq {
  dir_key_list?: string[];
  dst_pdir_key?: string;
}

export interface ZyvoTeamDirBasicInfoBatchGetMsgRsp {
  dir_basic_info_list?: TeamDirBasicInfo[];
}

export interface ZyvoTeamDirCreateMsgReq {
  pdir_key?: string;
  ppdir_key?: string;
  dir_name?: string;
  file_exist_option?: number;
  create_type?: number;
}

export interface ZyvoTeamDirCreateMsgRsp {
  dir_key?: string;
  pdir_key?: string;
  ppdir_key?: string;
  dir_name?: string;
  dir_ctime?: number;
  dir_mtime?: number;
  dir_attr?: number;
  dir_detail_info?: DirDetailInfo;
  ext_info?: ItemExtInfo;
  zyvo_team_dir_info?: ZyvoTeamDirInfo;
  owner_uin?: number;
  dir_status?: number;
}

/**
 * Takes lists of items and returns a result for each, unlike the disk command with the matching
 * name, whose two list fields are booleans.
 */
export interface ZyvoTeamDirFileBatchDeleteExMsgReq {
  dir_list?: DirItem[];
  file_list?: FileItem[];
}

export interface ZyvoTeamDirFileBatchDeleteExMsgRsp {
  dir_list?: DirResult[];
  file_list?: FileResult[];
}

/**
 * Names the source only by src_uin and a nickname, without a source folder, in contrast to the
 * copy into a shared folder. Items from several folders can so go in one request.
 */
export interface ZyvoTeamDirFileCopyFromZyvoMsgReq {
  batch_id?: string;
  dir_list?: DirItem[];
  file_list?: FileItem[];
  src_uin?: number;
  src_nickname?: string;
  dst_pdir_key?: string;
  dst_ppdir_key?: string;
}

export interface ZyvoTeamDirFileCopyFromZyvoMsgRsp {
  dir_list?: DirResult[];
  file_list?: FileResult[];
}

export interface ZyvoTeamDirInfo {
  auth_level?: number;
  member_num?: number;
}

export interface ZyvoTeamDirListMsgReq {
  dir_key?: string;
  get_type?: number;
}

export interface ZyvoTeamDirListMsgRsp {
  dir_list?: DirItem[];
  file_list?: FileItem[];
  finish_flag?: boolean;
}

/**
 * Members and groups can be treated in one request, with one auth_level and one op_type for all of
 * them. Different levels need separate requests, and the empty answer reports no single failures.
 */
export interface ZyvoTeamDirUserBatchOpMsgReq {
  dir_key?: string;
  pdir_key?: string;
  member_uin_list?: number[];
  member_group_id_list?: number[];
  auth_level?: number;
  op_type?: number;
  need_recursion?: boolean;
}

export type ZyvoTeamDirUserBatchOpMsgRsp = Record<never, never>;

export interface ZyvoTeamDirUserListMsgReq {
  dir_key?: string;
  offset?: number;
  count?: number;
}

/**
 * Neither a total nor a finish_flag comes back, so the caller has to judge the end of the paging
 * from the length of the list.
 */
export interface ZyvoTeamDirUserListMsgRsp {
  dir_user_info_list?: TeamDirUser[];
}

export interface ZyvoTeamFileBatchDownloadMsgReq {
  file_list?: FileItem[];
  download_type?: number;
}

export interface ZyvoTeamFileBatchDownloadMsgRsp {
  file_list?: DownloadItem[];
}

export interface ZyvoTeamFileDocDownloadAbsMsgReq {
  file_id?: string;
  pdir_key?: string;
}

export interface ZyvoTeamFileDocDownloadAbsMsgRsp {
  https_download_url?: string;
  download_url?: string;
  https_downloaddns?: string;
  cookie_name?: string;
  cookie?: string;
}

export interface ZyvoTeamFilePackageDownloadMsgReq {
  pdir_list?: PackDir[];
  zip_filename?: string;
}

export interface ZyvoTeamFilePackageDownloadMsgRsp {
  https_download_url?: string;
  download_url?: string;
  https_server_name?: string;
  cookie_name?: string;
  cookie_value?: string;
}

export interface ZyvoTeamFileRenameMsgReq {
  ppdir_key?: string;
  pdir_key?: string;
  file_id?: string;
  filename?: string;
  src_filename?: string;
}

export type ZyvoTeamFileRenameMsgRsp = Record<never, never>;

export interface ZyvoTeamGroupMemberOpMsgReq {
  member_group_id?: number;
  member_uin_list?: number[];
  op_type?: number;
}

export type ZyvoTeamGroupMemberOpMsgRsp = Record<never, never>;

export interface ZyvoTeamGroupModifyMsgReq {
  member_group_id?: number;
  member_group_name?: string;
}

export type ZyvoTeamGroupModifyMsgRsp = Record<never, never>;

export interface ZyvoTeamInfo {
  team_uin?: number;
  team_name?: string;
}

export type ZyvoTeamListGetMsgReq = Record<never, never>;

export interface ZyvoTeamListGetMsgRsp {
  user_team_data_list?: TeamItem[];
}

/**
 * Combines the filters of ZyvoPageGetRecordList with the paging by local_version of the folder
 * query. A version from one set of filters shouldn't be sent with another.
 */
export interface ZyvoTeamLogListMsgReq {
  local_version?: string;
  key_word?: string;
  time_interval?: TimeInterval;
  op_type_list?: number[];
  dir_item?: DirItem;
  count?: number;
}

export interface ZyvoTeamLogListMsgRsp {
  record_list?: TeamRecord[];
  server_version?: string;
  finish_flag?: boolean;
  total_count?: number;
}

export interface ZyvoTeamMemberGroupAddMsgReq {
  member_group_name?: string;
}

export interface ZyvoTeamMemberGroupAddMsgRsp {
  member_group_info?: TeamGroupItem;
}

export interface ZyvoTeamMemberGroupDelMsgReq {
  member_group_id?: number;
}

export type ZyvoTeamMemberGroupDelMsgRsp = Record<never, never>;

export interface ZyvoTeamModifyTeamMsgReq {
  team_name?: string;
  phone_number?: string;
  mail_addr?: string;
  view_watermark_flag?: boolean;
  share_watermark_flag?: boolean;
}

export type ZyvoTeamModifyTeamMsgRsp = Record<never, never>;

export interface ZyvoTeamRecycleClearMsgReq {
  latest_dtime?: number;
}

export type ZyvoTeamRecycleClearMsgRsp = Record<never, never>;

/**
 * Takes the entries of ZyvoTeamRecycleList unchanged. Both recycle bins have the nature "takes"
 * for this command and the same element types, so the code for one also fits the other.
 */
export interface ZyvoTeamRecycleDirFileClearMsgReq {
  dir_list?: RecycleDirItem[];
  file_list?: RecycleFileItem[];
}

export interface ZyvoTeamRecycleDirFileClearMsgRsp {
  dir_list?: DirResult[];
  file_list?: FileResult[];
}

/**
 * Has get_abstract_url in addition to the fields of DiskRecycleListMsgReq; the addresses would
 * come back in abstract_url of a RecycleFileItem.
 */
export interface ZyvoTeamRecycleListMsgReq {
  start?: number;
  count?: number;
  sort_field?: number;
  reverse_order?: boolean;
  get_abstract_url?: boolean;
}

export interface ZyvoTeamRecycleListMsgRsp {
  dir_list?: RecycleDirItem[];
  file_list?: RecycleFileItem[];
  finish_flag?: boolean;
  latest_dtime?: number;
}

export type ZyvoTeamTeamDataGetMsgReq = Record<never, never>;

export interface ZyvoTeamTeamDataGetMsgRsp {
  team_data?: TeamData;
}

export interface ZyvoTeamUserAddMsgReq {
  user_uin_list?: number[];
}

export type ZyvoTeamUserAddMsgRsp = Record<never, never>;

export interface ZyvoTeamUserAndGroupGetMsgReq {
  filter_all_member_group?: boolean;
}

/**
 * Members and groups arrive together, which allows group_id_list of a member to be resolved
 * without a second query. Neither list is paged.
 */
export interface ZyvoTeamUserAndGroupGetMsgRsp {
  team_member_info_list?: TeamMemberItem[];
  member_group_info_list?: TeamGroupItem[];
}

export interface ZyvoTeamUserBatchDeleteMsgReq {
  user_uin_list?: number[];
}

export type ZyvoTeamUserBatchDeleteMsgRsp = Record<never, never>;

export interface ZyvoTeamUserInviteModifyMsgReq {
  invite_key?: string;
  invite_attr_info?: InviteAttrInfo;
}

export type ZyvoTeamUserInviteModifyMsgRsp = Record<never, never>;

/**
 * The same request serves an invitation by link and one by mail: mail_addr_list is optional, and
 * the answer has an invite_url in either case of the type.
 */
export interface ZyvoTeamUserInviteMsgReq {
  invite_attr_info?: InviteAttrInfo;
  mail_addr_list?: string[];
}

/**
 * Keep invite_key, as ZyvoTeamUserInviteModify needs it to change the invitation later. is_held
 * warns that the mails may not have gone out although the command succeeded.
 */
export interface ZyvoTeamUserInviteMsgRsp {
  invite_key?: string;
  invite_url?: string;
  is_held?: boolean;
}

export interface ZyvoTeamUserModifyMsgReq {
  user_uin?: number;
  record_name?: string;
  auth_level?: number;
}

export type ZyvoTeamUserModifyMsgRsp = Record<never, never>;

/**
 * Repeats the three fields of the request that sent the code and adds the code itself. The caller
 * has to keep business_id, verify_way and verify_id between the two calls.
 */
export interface ZyvoTeamVerifyCodeCheckMsgReq {
  business_id?: number;
  verify_way?: number;
  verify_id?: string;
  verify_code?: string;
}

export type ZyvoTeamVerifyCodeCheckMsgRsp = Record<never, never>;

export interface ZyvoTeamVerifyCodeSendMsgReq {
  business_id?: number;
  verify_way?: number;
  verify_id?: string;
}

export type ZyvoTeamVerifyCodeSendMsgRsp = Record<never, never>;

/**
 * Two memberships side by side, each with its own flag, old flag, and begin and end time.
 * super_vip isn't a level of zyvo_vip as far as the type goes, so test both flags.
 */
export interface ZyvoVipInfo {
  zyvo_vip?: boolean;
  old_zyvo_vip?: boolean;
  zyvo_begin_time?: number;
  zyvo_end_time?: number;
  zyvo_vip_img_url?: string;
  https_zyvo_vip_img_url?: string;
  zyvo_vip_level_info?: ZyvoVipLevelInfo;
  year_vip?: boolean;
  super_vip?: boolean;
  old_super_vip?: boolean;
  super_vip_begin_time?: number;
  super_vip_end_time?: number;
  /**
   * Automatic payment is split in two ways, by membership and by iap or non_iap. Whether any
   * renewal is active takes all four flags.
   */
  vip_iap_auto_pay?: boolean;
  super_vip_iap_auto_pay?: boolean;
  vip_non_iap_auto_pay?: boolean;
  super_vip_non_iap_auto_pay?: boolean;
}

/**
 * The progress to the next level is current_score over max_score; both are optional, and a
 * max_score of 0 has to be caught before dividing.
 */
export interface ZyvoVipLevelInfo {
  level?: number;
  current_score?: number;
  max_score?: number;
  grow_speed?: number;
}
