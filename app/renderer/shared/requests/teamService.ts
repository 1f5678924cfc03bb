/*
 * Wraps a team's operations so that callers pass camelCase options and get the service's promise
 * back. Some calls go through the methods of `team()`, others are commands sent by name with
 * `send`; both take the protocol's snake_case fields. Small functions at the end build the parts
 * that several requests share: group members, invitation attributes, version pages and log
 * filters. Lists are paged either by position, with `start` or `offset`, or by version, where the
 * caller hands back the version of the page before.
 */
import type { LoadParams } from '@bridge';
import type { DirItem } from '@protocol';
import type { FileNode } from '../model/fileNode';
import { unasked } from './asked';
import { BaseService } from './baseService';
import { toItemLists, toRecycledItems } from './itemRecords';

/** What `changeDirMember` does with the members and groups of a folder. */
export const dirMemberChange = { add: 1, changeLevel: 2, remove: 3 } as const;

/**
 * `needReview` and `expiredTime` go out as given, also when missing; a missing `inviteType`
 * becomes 0.
 */
interface InviteOptions {
  needReview?: boolean;
  /** 0 a link, 1 mails. */
  inviteType?: number;
  /** Seconds. */
  expiredTime?: number;
}

/**
 * The unit sent depends on the method: `fetchTeamRecordList` passes these times on in
 * milliseconds, `fetchRecordList` turns them into seconds first.
 */
interface LogFilter {
  keyword?: string;
  /** Milliseconds; 0 is open. */
  beginTime?: number;
  /**
   * Same unit as `beginTime`, and 0 is open here too.
   */
  endTime?: number;
  opTypeList?: number[];
}

/**
 * Pages follow a version and not a position, so the caller keeps the version from one answer for
 * the next call.
 */
interface VersionPage {
  /** The `server_version` of the page before; empty for the first one. */
  localVersion?: string;
  count?: number;
  /**
   * `versionPage` sends 1 when this is missing.
   */
  loadType?: number;
}

/** Requests of a team: its members, groups, folder rights, invitations, notices and logs. */
export class TeamService extends BaseService {
  /** All teams of the user, whichever team this object is for. */
  fetchUserTeamList() {
    return this.team().getTeamList();
  }

  fetchMemberGroupInfo() {
    // The flag is a fixed `false`, so the group of all members isn't filtered out of the answer.
    return this.team().fetchTeamUserAndGroupList({ filter_all_member_group: false });
  }

  createGroup({ groupName }: { groupName: string }) {
    return this.team().addTeamGroup({ member_group_name: groupName });
  }

  renameGroup({ groupId, groupName }: { groupId: number; groupName: string }) {
    return this.team().modifyTeamGroup({ member_group_id: groupId, member_group_name: groupName });
  }

  removeGroup({ groupId }: { groupId: number }) {
    return this.team().deleteTeamGroup({ member_group_id: groupId });
  }

  /** Who holds which level on the folder. */
  fetchTeamDirBaseInfo({ dirKey }: { dirKey: string }) {
    // The request is handed over as a function, so it starts when `unasked` calls it and not
    // before. The service takes a list of keys; this asks for one folder.
    return unasked(() => this.team().fetchTeamDirListBasicInfo({ dir_key_list: [dirKey] }));
  }

  /** Whose sight of each folder changes when it is put into the target; it may be a deleted one. */
  async fetchSightChange({ dirKeys, targetKey }: { dirKeys: string[]; targetKey: string }) {
    // The target is sent as the future parent of the folders, in `dst_pdir_key`.
    const request = { dir_key_list: dirKeys, dst_pdir_key: targetKey };
    const answer = await this.send('ZyvoTeamDirBasicInfoBatchGet', request);
    // An answer without a list becomes an empty one, so callers can loop over the result without a
    // check.
    return answer.dir_basic_info_list ?? [];
  }

  /**
   * Needs the same fields as the removal below, so both build them with `groupMembers`.
   */
  addGroupMember(options: { groupId: number; memberUinList: number[] }) {
    return this.team().addTeamGroupMember(groupMembers(options));
  }

  removeGroupMember(options: { groupId: number; memberUinList: number[] }) {
    return this.team().deleteTeamGroupMember(groupMembers(options));
  }

  /** Changes what is given: the member's name or level in the team. */
  modifyMember({ uin, name, authLevel }: { uin: number; name?: string; authLevel?: number }) {
    // A missing name or level goes out as `undefined`, so a rename doesn't have to know the
    // member's level.
    return this.team().modifyTeamUser({ user_uin: uin, record_name: name, auth_level: authLevel });
  }

  /**
   * Takes the accounts out of the team itself; `removeGroupMember` takes them out of one group.
   */
  removeMember({ memberUinList }: { memberUinList: number[] }) {
    return this.team().deleteTeamUser({ user_uin_list: memberUinList });
  }

  /**
   * One request adds, changes and removes, and `type` decides which: with `dirMemberChange.add` it
   * sends `op_type` 1. Members and groups go in separate lists, and one call can carry both.
   */
  changeDirMember(options: {
    dirKey: string;
    pdirKey?: string;
    memberUinList?: number[];
    groupIdList?: number[];
    authLevel?: number;
    /** One of `dirMemberChange`. */
    type: number;
    recursion?: boolean;
  }) {
    return this.team().operateTeamDirUser({
      dir_key: options.dirKey,
      pdir_key: options.pdirKey,
      member_uin_list: options.memberUinList,
      member_group_id_list: options.groupIdList,
      auth_level: options.authLevel,
      op_type: options.type,
      need_recursion: options.recursion,
    });
  }

  /**
   * The log by position. The filter's times stay in milliseconds here, unlike in
   * `fetchRecordList`.
   */
  fetchTeamRecordList(options: LogFilter & { start: number; count: number }) {
    return this.team().fetchRecordList({
      start: options.start,
      count: options.count,
      ...logFilter(options),
    });
  }

  /** Groups have `type` 1. */
  fetchDirMemberList(options: { dirKey: string; offset: number; count: number }) {
    const { dirKey, offset, count } = options;
    return this.team().fetchTeamDirUserList({ dir_key: dirKey, offset, count });
  }

  /**
   * Taking `dirKey` out leaves just the paging fields for `versionPage`. The folder is sent as a
   * `dir_item` that holds nothing but its key.
   */
  fetchDirRecordList({ dirKey, ...page }: VersionPage & { dirKey: string }) {
    return this.team().fetchDirRecordList({
      ...versionPage(page),
      dir_item: { dir_key: dirKey },
    });
  }

  fetchDirRecordDetailList(options: {
    recordId: number;
    start: number;
    count: number;
    loadType?: number;
  }) {
    // `recordId` names one entry of a record list; its details are paged by position.
    const { recordId, start, count, loadType = 1 } = options;
    return this.team().fetchRecordDetailList({
      record_id: recordId,
      start,
      count,
      load_type: loadType,
    });
  }

  /**
   * `mailList` is taken out because the service wants it beside the attributes, not among them.
   * For mails `inviteType` must be 1 as well, since the list alone doesn't change the default of
   * 0.
   */
  createTeamInvite({ mailList, ...options }: InviteOptions & { mailList?: string[] }) {
    return this.team().addTeamUserInvitation({
      invite_attr_info: inviteAttributes(options),
      mail_addr_list: mailList,
    });
  }

  /**
   * The defaults of a new invitation apply here too: a change that gives only `expiredTime` also
   * sends `invite_type` 0.
   */
  modifyTeamInvite({ inviteKey, ...options }: InviteOptions & { inviteKey: string }) {
    return this.team().modifyTeamUserInvitation({
      invite_key: inviteKey,
      invite_attr_info: inviteAttributes(options),
    });
  }

  fetchNoticeList(page: VersionPage) {
    return this.team().fetchNoticeList(versionPage(page));
  }

  /** With `removeAll` those that came later than the notice `latest` stay. */
  removeNotice(options: { noticeIdList?: number[]; removeAll?: boolean; latest?: number }) {
    // A missing `removeAll` is sent as `false`, so notices are cleared wholesale only when the
    // caller asks for it.
    return this.team().deleteNoticeItem({
      notice_id_list: options.noticeIdList,
      is_clear_all: Boolean(options.removeAll),
      latest_notice_id: options.latest,
    });
  }

  /** `readFlag` 3 agrees, 4 refuses. */
  processNotice({ noticeId, readFlag }: { noticeId: number; readFlag: number }) {
    return this.team().processNoticeItem({ notice_id: noticeId, read_flag: readFlag });
  }

  fetchUnreadNoticeCount() {
    return this.team().fetchUnreadNoticeCount({});
  }

  fetchTeamInfo() {
    return this.team().fetchTeamData({});
  }

  /** Changes what is given and leaves the rest. */
  modifyTeamInfo(options: {
    teamName?: string;
    phoneNumber?: string;
    mailAddress?: string;
    viewWatermark?: boolean;
    shareWatermark?: boolean;
  }) {
    // Each setting is passed on separately, and `false` differs from a missing value:
    // `viewWatermark: false` turns the mark off, leaving it out sends no choice.
    return this.team().modifyTeam({
      team_name: options.teamName,
      phone_number: options.phoneNumber,
      mail_addr: options.mailAddress,
      view_watermark_flag: options.viewWatermark,
      share_watermark_flag: options.shareWatermark,
    });
  }

  /** The log by version instead of position. */
  fetchRecordList(
    options: LogFilter & { localVersion?: string; dirItem?: DirItem; count?: number },
  ) {
    // This command takes seconds. The converted times stand after the spread options and so
    // replace the milliseconds; in the other order the spread would bring those back. `logFilter`
    // picks its four fields and ignores the rest of the options.
    const { beginTime, endTime } = options;
    return this.send('ZyvoTeamLogList', {
      local_version: options.localVersion,
      ...logFilter({ ...options, beginTime: toSeconds(beginTime), endTime: toSeconds(endTime) }),
      dir_item: options.dirItem,
      count: options.count ?? 50,
    });
  }

  createDir(options: {
    pdirKey: string;
    ppdirKey?: string;
    dirName: string;
    fileExistOption?: number;
    createType?: number;
  }) {
    // `??` replaces only a missing value, so a 0 given for either option is sent as 0 and not
    // turned into 2 or 1.
    return this.send('ZyvoTeamDirCreate', {
      pdir_key: options.pdirKey,
      ppdir_key: options.ppdirKey,
      dir_name: options.dirName,
      file_exist_option: options.fileExistOption ?? 2,
      create_type: options.createType ?? 1,
    });
  }

  renameDir(options: {
    ppdirKey?: string;
    pdirKey: string;
    dirKey: string;
    dstDirName: string;
    srcDirName: string;
  }) {
    // Both names are sent, the new one as `dst_dir_name` and the present one as `src_dir_name`.
    return this.send('ZyvoTeamDirAttrModify', {
      ppdir_key: options.ppdirKey,
      pdir_key: options.pdirKey,
      dir_key: options.dirKey,
      dst_dir_name: options.dstDirName,
      src_dir_name: options.srcDirName,
    });
  }

  renameFile(options: {
    ppdirKey?: string;
    pdirKey: string;
    fileId: string;
    dstFileName: string;
    srcFileName: string;
  }) {
    // Here the new name goes into `filename`, without the `dst` that the folder request has.
    return this.send('ZyvoTeamFileRename', {
      ppdir_key: options.ppdirKey,
      pdir_key: options.pdirKey,
      file_id: options.fileId,
      filename: options.dstFileName,
      src_filename: options.srcFileName,
    });
  }

  /** The folders in a folder. */
  fetchDirFileList({ dirKey }: { dirKey: string }) {
    return this.send('ZyvoTeamDirList', { dir_key: dirKey, get_type: 1 });
  }

  fetchRecycleList({ loadParams }: { loadParams: LoadParams }) {
    // A missing direction is sent as `false`, while a missing sort field stays `undefined`.
    return this.send('ZyvoTeamRecycleList', {
      start: loadParams.start,
      count: loadParams.count,
      sort_field: loadParams.sortField,
      reverse_order: loadParams.sortReverse ?? false,
      get_abstract_url: true,
    });
  }

  clearRecycle() {
    return this.send('ZyvoTeamRecycleClear');
  }

  /** Deletes them for ever. */
  removeRecycleDirFile({ fileNodes }: { fileNodes: readonly FileNode[] }) {
    // Deleted items need the record of `toRecycledItems`; `removeDirFile` uses `toItemLists` for
    // those still in place.
    return this.send('ZyvoTeamRecycleDirFileClear', toRecycledItems(fileNodes));
  }

  removeDirFile({ fileNodes }: { fileNodes: readonly FileNode[] }) {
    return this.send('ZyvoTeamDirFileBatchDeleteEx', toItemLists(fileNodes));
  }

  /** Copies items of the user's own drive into a folder of the team. */
  importFrom(options: {
    batchId: string;
    fileNodes: readonly FileNode[];
    src_uin?: number;
    src_nickname?: string;
    /**
     * The target folder itself; `dst_pdirkey` is its parent.
     */
    dst_dirkey: string;
    dst_pdirkey: string;
  }) {
    // The keys move up one level in the request: seen from the copied items, the target folder is
    // their parent, `dst_pdir_key`, and its parent is their grandparent, `dst_ppdir_key`.
    return this.send('ZyvoTeamDirFileCopyFromZyvo', {
      batch_id: options.batchId,
      ...toItemLists(options.fileNodes),
      src_uin: options.src_uin,
      src_nickname: options.src_nickname,
      dst_pdir_key: options.dst_dirkey,
      dst_ppdir_key: options.dst_pdirkey,
    });
  }
}

function groupMembers({ groupId, memberUinList }: { groupId: number; memberUinList: number[] }) {
  return { member_group_id: groupId, member_uin_list: memberUinList };
}

/**
 * The default turns a missing type into 0, a link.
 */
function inviteAttributes({ needReview, inviteType = 0, expiredTime }: InviteOptions) {
  return { need_review: needReview, invite_type: inviteType, expired_time: expiredTime };
}

/**
 * Shared by folder records and notices. A missing version or count stays `undefined`; only the
 * load type has a default.
 */
function versionPage({ localVersion, count, loadType = 1 }: VersionPage) {
  return { local_version: localVersion, count, load_type: loadType };
}

/**
 * Nests the two times in `time_interval` without converting them, so the caller must already have
 * them in the unit its command expects.
 */
function logFilter({ keyword, beginTime, endTime, opTypeList }: LogFilter) {
  return {
    key_word: keyword,
    time_interval: { begin_time: beginTime, end_time: endTime },
    op_type_list: opTypeList,
  };
}

/**
 * Rounds down: 1999 gives 1. `undefined` and 0 come back unchanged, so an open end stays open.
 */
function toSeconds(milliseconds?: number): number | undefined {
  return milliseconds && Math.floor(milliseconds / 1000);
}
