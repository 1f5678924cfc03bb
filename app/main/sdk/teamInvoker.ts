import type {
  RequestSpace,
  TeamDirBasicInfo,
  TeamItem,
  ZyvoTeamDirBasicInfoBatchGetMsgReq,
  ZyvoTeamDirBasicInfoBatchGetMsgRsp,
  ZyvoTeamGroupMemberOpMsgReq,
} from '@protocol';
import { teamCalls } from '@protocol/builtCalls';
import { loadCoreSdk, SERVER } from '@native/api/core';
import { logger } from '../common';
import { Invoker, withBuilt } from './build';
import { plain } from './listingRecords';

const ADD = 1;
const REMOVE = 2;

const { messages } = loadCoreSdk();

const TeamRequests = withBuilt(Invoker, teamCalls);

/** Team spaces. The business type and team set here hold for the following team requests only. */
export class TeamInvoker extends TeamRequests {
  private buzzType_: unknown;
  private teamUin_: unknown;

  inSpace(space: RequestSpace): TeamInvoker {
    return new TeamInvoker(this.sdk_.inSpace(space));
  }

  setBuzzType(type: number | undefined): void {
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

  getTeamList(greedy = true): Promise<{ user_team_data_list: TeamItem[] }> {
    return new Promise((resolve, reject) => {
      this.sdk_.invokeCallback('getTeamList', (error, answer) => {
        if (!answer) return reject(error);
        const [teams, , source] = answer;
        if (!greedy || source === SERVER) resolve({ user_team_data_list: plain(teams) });
      });
    });
  }

  addTeamGroupMember(request: ZyvoTeamGroupMemberOpMsgReq) {
    return this.operateTeamGroupMember({ ...request, op_type: ADD });
  }

  deleteTeamGroupMember(request: ZyvoTeamGroupMemberOpMsgReq) {
    return this.operateTeamGroupMember({ ...request, op_type: REMOVE });
  }

  async fetchTeamDirListBasicInfo(
    request: ZyvoTeamDirBasicInfoBatchGetMsgReq,
  ): Promise<TeamDirBasicInfo | undefined> {
    const message = new messages.ZyvoTeamDirBasicInfoBatchGetMsgReq(request);
    const [answer] = await this.sdk_.invoke('fetchTeamDirListBasicInfo', message);
    const folders: ZyvoTeamDirBasicInfoBatchGetMsgRsp | undefined = answer?.toJsObject();
    return folders?.dir_basic_info_list?.[0];
  }
}
