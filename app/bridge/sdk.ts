/** The requests that a window sends through the main process. Failures are `SdkError` records. */
import type {
  CommandAnswer,
  CommandName,
  DirItem,
  DiskFileCloudPlayMsgRsp,
  DownloadItem,
  FileItem,
  FileSearchbyKeyWordMsgRsp,
  NoteGroupItem,
  NoteItem,
  NoteModifyMsgReq,
  NoteModifyMsgRsp,
  NoteResult,
  PreviewRsp,
  RequestSpace,
  ShareDirOwner,
  ShareItem,
  TeamDirBasicInfo,
  TeamItem,
  UploadFileItem,
  UploadRsp,
  ZyvoTeamDirBasicInfoBatchGetMsgReq,
  ZyvoTeamGroupMemberOpMsgReq,
  ZyvoTeamGroupMemberOpMsgRsp,
} from '@protocol';
import type { BuiltCalls, diskCalls, noteCalls, teamCalls, userCalls } from '@protocol/builtCalls';
import type {
  FolderLoadParams,
  JsonEnvelope,
  LoadParams,
  RelqRequestRecord,
  SdkReadbale,
} from './records';

/**
 * The command name in the request picks both types: with `name: 'PwdAdd'`, `data` must fit
 * `CommandRequest<'PwdAdd'>` and the promise gives `CommandAnswer<'PwdAdd'>`.
 */
export interface RelqBridge {
  invoke<Name extends CommandName>(request: RelqRequestRecord<Name>): Promise<CommandAnswer<Name>>;
  loadMainProto(): void;
}

export interface SdkBridge {
  readonly user: UserBridge;
  /** The user's own drive. */
  readonly disk: DiskBridge;
  /** The team that was set last on this member. */
  readonly team: TeamBridge;
  readonly note: NoteBridge;
  /** Calls that go out for this space, whatever else is asked or set meanwhile. */
  inSpace(space: RequestSpace): SpaceSdkBridge;
}

export interface SpaceSdkBridge {
  readonly disk: DiskBridge;
  /**
   * The space is fixed by `inSpace`, so the two setters are left out: nothing can point this
   * object at another team afterwards.
   */
  readonly team: Omit<TeamBridge, 'setBuzzType' | 'setTeamUin'>;
}

/**
 * What `BuiltCalls` derives from the type of `userCalls` joins the members written here. A member
 * of the same name in both must have a compatible type, or this does not compile.
 */
export interface UserBridge extends BuiltCalls<typeof userCalls> {
  /**
   * This getter and the next two answer a value, not a promise, so they block the page. Keep the
   * result, and allow for `undefined`.
   */
  getUin(): number | undefined;
  getOpenid(): string | undefined;
  getLoginType(): string | undefined;
  fetchTlLoginTicket(): Promise<{ ticket: string; keyType: number }>;
  verifyPassword(password: string): Promise<{ cs_sig: string[] }>;
}

/** Large lists come as `JsonEnvelope` through a `SdkReadbale`; promises are already parsed. */
export interface DiskBridge extends BuiltCalls<typeof diskCalls> {
  /**
   * Don't `await` this: a promise settles once, so it would take the first answer, which may be
   * the local database's, and drop the server's. Pass a callback that can run twice. The record
   * comes as an object, with no text to parse.
   */
  fetchDirFileList(dirKey: string, params: FolderLoadParams): SdkReadbale<ListingRecord>;
  fetchDirFileBatchList(
    dirKey: string,
    params: FolderLoadParams,
  ): SdkReadbale<JsonEnvelope<BatchRecord>>;
  fetchDirList(dirKey: string): SdkReadbale<JsonEnvelope<ListingRecord>>;
  fetchFileList(dirKey: string): SdkReadbale<ListingRecord>;
  /**
   * Settles once with a parsed record, so this one can be awaited.
   */
  fetchDirFileListAll(dirKey: string): Promise<ListingRecord>;
  fetchDir(dirKey: string): Promise<{ dir_item?: DirItem }>;
  fetchDirPath(dirKey: string): Promise<{ items: DirItem[] }>;
  fetchLibFileList(
    libId: number,
    groupId: number,
    options: { suffixList?: string[] },
    params: LoadParams,
  ): SdkReadbale<JsonEnvelope<LibraryRecord>>;
  fetchSafeBoxList(
    dirKey: string,
    safeToken: string,
    params: FolderLoadParams,
  ): SdkReadbale<JsonEnvelope<SafeBoxRecord>>;
  fetchRecentShareList(params: LoadParams): Promise<RecentShareRecord>;
  /**
   * Resolves with nothing: the caller learns that it ended or failed, and gets the lists by
   * another call.
   */
  fetchDirFileListRecursively(dirKey: string): Promise<void>;
  fetchSafeBoxListRecursively(dirKey: string, safeToken: string): Promise<void>;
  /** With `local_path`, the content of a small file comes along. */
  checkUploadFile(file: UploadFileItem & { local_path?: string }): Promise<UploadRsp>;
  checkDownloadFile(type: number, file: FileItem): Promise<DownloadItem | undefined>;
  /**
   * The answer is a list of lists, and a single entry can be `undefined`, so test each before use.
   */
  checkDownloadFileList(
    type: number,
    files: FileItem[],
  ): Promise<{ file_list: (DownloadItem | undefined)[][] }>;
  checkPreviewFile(file: FileItem): Promise<PreviewRsp | undefined>;
  checkCloudPlayFile(file: FileItem, owner?: ShareDirOwner): Promise<DiskFileCloudPlayMsgRsp>;
  createSafeBoxDir(
    pdirKey: string,
    name: string,
    safeToken: string,
    existOption?: number,
  ): Promise<{ safe_rsp: DirItem; safe_token: string }>;
  /**
   * A resolved promise does not mean that every item is gone. Each returned item has its own
   * `retcode`, as with `moveDirFile` and `copyDirFile`.
   */
  deleteDirFile(dirs: DirItem[], files: FileItem[]): Promise<MarkedItems>;
  moveDirFile(
    dirs: DirItem[],
    files: FileItem[],
    sourceKey: string,
    destinationKey: string,
  ): Promise<MarkedItems>;
  copyDirFile(
    dirs: DirItem[],
    files: FileItem[],
    sourceKey: string,
    destinationKey: string,
  ): Promise<MarkedItems>;
  /**
   * Both records have the same type, so the compiler does not notice when they are swapped.
   */
  modifyDir(before: DirItem, after: DirItem): Promise<{ dir_key?: string }>;
  modifyFile(before: FileItem, after: FileItem): Promise<object>;
  /**
   * The list is wrapped in a tuple of one: `const [files] = await fetchFileInfo(…)`.
   */
  fetchFileInfo(files: FileItem[]): Promise<[files: FileItem[]]>;
  fileSearchbyKeyWord(
    keyword: string,
    localContext: string | undefined,
    type: number,
    suffix: string | undefined,
    location: number | string,
    count?: number,
  ): Promise<FileSearchbyKeyWordMsgRsp>;
}

export interface NoteBridge extends BuiltCalls<typeof noteCalls> {
  fetchNoteList(
    groupId: number | string,
    start: number,
    count: number,
    orderType?: number,
  ): Promise<{ items: NoteItem[]; total_count: number; finish_flag: boolean }>;
  fetchNoteDetail(noteId: string, fromRecycle?: boolean): Promise<{ item: NoteItem }>;
  fetchNoteGroupList(): Promise<{ group_items: NoteGroupItem[] }>;
  modifyNote(request: NoteModifyMsgReq, cached: NoteItem): Promise<NoteModifyMsgRsp>;
  addNoteGroup(name: string): Promise<{ group_item: NoteGroupItem }>;
  deleteNoteGroup(group: NoteGroupItem): Promise<unknown[]>;
  modifyNoteGroup(group: NoteGroupItem, name: string): Promise<{ group_item: NoteGroupItem }>;
  /**
   * Takes the group's id as a number only, while `fetchNoteList` also accepts a string.
   */
  moveNoteToGroup(
    noteIds: string[],
    groupId: number,
  ): Promise<{ ret_msg: NoteResult[]; dst_group_item: NoteGroupItem }>;
}

export interface TeamBridge extends BuiltCalls<typeof teamCalls> {
  setBuzzType(type: number | undefined): void;
  /**
   * The choice is shared by all users of `sdk.team`. If one part sets team 1 and another then sets
   * team 2, the first part's next call goes to team 2. `inSpace` avoids this.
   */
  setTeamUin(uin: number | string): Promise<unknown>;
  getTeamList(greedy?: boolean): Promise<{ user_team_data_list: TeamItem[] }>;
  addTeamGroupMember(request: ZyvoTeamGroupMemberOpMsgReq): Promise<ZyvoTeamGroupMemberOpMsgRsp>;
  deleteTeamGroupMember(request: ZyvoTeamGroupMemberOpMsgReq): Promise<ZyvoTeamGroupMemberOpMsgRsp>;
  fetchTeamDirListBasicInfo(
    request: ZyvoTeamDirBasicInfoBatchGetMsgReq,
  ): Promise<TeamDirBasicInfo | undefined>;
}

/** A folder's content, or one page of it. */
export interface ListingRecord<Dir = DirItem, File = FileItem> {
  dir_key: string;
  total_dir_count: number;
  total_file_count: number;
  dir_list: Dir[];
  file_list: File[];
  total_space: number;
  /**
   * A boolean here, but 0 or 1 in `LibraryRecord` and `RecentShareRecord`. Code for both must test
   * truthiness, since `1 === true` is false.
   */
  finish_flag: boolean;
  hide_dir_count: number;
  hide_file_count: number;
  /** Only on the early answer. */
  notComplete?: true;
  /** Another text whenever what is listed has changed. */
  state?: string;
}

export interface BatchRecord {
  pdir_key: string;
  /**
   * Exactly one listing, read as `dir_list[0]`.
   */
  dir_list: [ListingRecord];
}

export interface LibraryRecord {
  FileItem_items: FileItem[];
  finish_flag: 0 | 1;
  server_version: string;
  /** Only on the early answer. */
  notComplete?: true;
  /** Another text whenever what is listed has changed. */
  change_mark?: string;
}

export interface SafeBoxRecord<Dir = DirItem, File = FileItem> {
  safe_rsp: {
    /**
     * The folder's key is `pdir_key` here, so code that reads `dir_key` from a `ListingRecord`
     * can't take this listing as it is.
     */
    dir_list: [Omit<ListingRecord<Dir, File>, 'dir_key'> & { retcode: number; pdir_key: string }];
  };
  safe_token: string;
}

export interface RecentShareRecord {
  share_list: ShareItem[];
  finish_flag: 0 | 1;
  server_version: string;
}

/** The items of a request, each with its own result. */
export interface MarkedItems {
  /**
   * The result lies beside the item's own fields, as `item.retcode`, not in a nested record.
   */
  dir_list: (DirItem & ResultMark)[];
  file_list: (FileItem & ResultMark)[];
}

export interface ResultMark {
  retcode: number;
  retmsg: string;
}
