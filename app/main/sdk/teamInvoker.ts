import type { ServiceRecord } from '@bridge/records';
import { loadCoreSdk, SERVER } from '@native/sdk/core';
import { logger } from '../common';
import { Invoker, withBuilt } from './build';
import { plain } from './listingRecords';

const ADD = 1;
const REMOVE = 2;

const { messages } = loadCoreSdk();

const TeamRequests = withBuilt(Invoker, {
  fetchTeamUserAndGroupList: 'ZyvoTeamUserAndGroupGetMsgReq',
  addTeamUser: 'ZyvoTeamUserAddMsgReq',
  deleteTeamUser: 'ZyvoTeamUserBatchDeleteMsgReq',
  modifyTeamUser: 'ZyvoTeamUserModifyMsgReq',
  addTeamGroup: 'ZyvoTeamMemberGroupAddMsgReq',
  modifyTeamGroup: 'ZyvoTeamGroupModifyMsgReq',
  deleteTeamGroup: 'ZyvoTeamMemberGroupDelMsgReq',
  operateTeamGroupMember: 'ZyvoTeamGroupMemberOpMsgReq',
  fetchRecordList: 'ZyvoPageGetRecordListMsgReq',
  fetchDirRecordList: 'ZyvoPageGetDirRecordListMsgReq',
  fetchRecordDetailList: 'ZyvoPageGetRecordDetailListMsgReq',
  addTeamUserInvitation: 'ZyvoTeamUserInviteMsgReq',
  modifyTeamUserInvitation: 'ZyvoTeamUserInviteModifyMsgReq',
  fetchNoticeList: 'ZyvoPageGetNoticeListMsgReq',
  fetchUnreadNoticeCount: 'ZyvoGetUnreadNoticeCountMsgReq',
  operateTeamDirUser: 'ZyvoTeamDirUserBatchOpMsgReq',
  fetchTeamDirUserList: 'ZyvoTeamDirUserListMsgReq',
  deleteNoticeItem: 'ZyvoDelNoticeItemMsgReq',
  processNoticeItem: 'ZyvoProcessNoticeItemMsgReq',
  fetchTeamData: 'ZyvoTeamTeamDataGetMsgReq',
  modifyTeam: 'ZyvoTeamModifyTeamMsgReq',
});

/** Team spaces. The business type and team set here hold for every request of the core SDK. */
export class TeamInvoker extends TeamRequests {
  private buzzType_: unknown;
  private teamUin_: unknown;

  setBuzzType(type: number): void {
    logger.trace(`[set buzz type] ${type}`);
    if (this.buzzType_ === type) return;
    this.buzzType_ = type;
    this.sdk_.syncInvoke('setBuzzType', type);
  }

  /** A team that could not be set is forgotten, so that the next call tries again. */
  async setTeamUin(uin: number | string): Promise<unknown> {
    logger.trace(`[set team uin] ${uin}`);
    if (this.teamUin_ === uin) return undefined;
    this.teamUin_ = uin;
    try {
      return await this.sdk_.invoke('setTeamUin', uin);
    } catch (error) {
      if (this.teamUin_ === uin) this.teamUin_ = undefined;
      throw error;
    }
  }

  getTeamList(greedy = true): Promise<{ user_team_data_list: ServiceRecord[] }> {
    return new Promise((resolve, reject) => {
      this.sdk_.invokeCallback('getTeamList', (error, answer) => {
        if (!answer) return reject(error);
        const [teams, , source] = answer;
        if (!greedy || source === SERVER) resolve({ user_team_data_list: plain(teams) });
      });
    });
  }

  addTeamGroupMember(request: ServiceRecord = {}): Promise<ServiceRecord | undefined> {
    return this.operateTeamGroupMember({ ...request, op_type: ADD });
  }

  deleteTeamGroupMember(request: ServiceRecord = {}): Promise<ServiceRecord | undefined> {
    return this.operateTeamGroupMember({ ...request, op_type: REMOVE });
  }

  async fetchTeamDirListBasicInfo(request?: ServiceRecord): Promise<ServiceRecord | undefined> {
    const message = new messages.ZyvoTeamDirBasicInfoBatchGetMsgReq(request);
    const [answer] = await this.sdk_.invoke('fetchTeamDirListBasicInfo', message);
    return answer?.toJsObject().dir_basic_info_list?.[0];
  }
}
