import { defineModule } from '@core/defineModule';
import { failureText } from '@shared/base/failureText';
import { account } from '@shared/requests/account';
import { namespace as teamServices } from '@shared/requests/teamServices';
import { zvToast } from '@shared/ui';

declare module '@core/store' {
  interface StoreModules {
    team: typeof teamModule;
  }
}

/** A team space as far as the frame shows it. */
export interface TeamSpace {
  getId(): string;
  getName(): string;
  getTeamUin(): number;
  hasTeamAuth(right: string): boolean;
  /** Days until its plan ends when few are left, else 0. */
  getNearExpiredDay(): number;
  /** Days since its plan ended; 0 while it runs. */
  getExpiredDay(): number;
  getTeamData(): { used_space?: number; total_space?: number } | undefined;
  /** Empty until the members have come. */
  getMemberList(): TeamMember[];
}

/** A member as far as the account menu shows one. */
export interface TeamMember {
  getUin(): number;
  getName(): string;
  setName(name: string): void;
  getLogo(): string;
  isCreater(): boolean;
  isTeamManager(): boolean;
}

/** The user's team spaces, as the frame reads them. None are offered yet. */
export const teamModule = defineModule({
  state: () => ({
    curModAlias: 'team',
    teamList: [] as TeamSpace[],
    loaded: false,
    curTeamNode: undefined as TeamSpace | undefined,
    memberLoadDone: false,
    unreadInfo: { unread_notice_count: 0, unprocessed_notice_count: 0 },
  }),
  getters: {
    curMember: (state) =>
      state.curTeamNode
        ?.getMemberList()
        .find((member) => String(member.getUin()) === account.getUin()),
  },
  mutations: {
    setUnreadInfo(
      state,
      counts: { unread_notice_count?: number; unprocessed_notice_count?: number },
    ) {
      Object.assign(state.unreadInfo, counts);
    },
  },
  actions: {
    loadUserTeamList() {},
    switchTeam({ state }, team?: TeamSpace) {
      state.curTeamNode = team;
    },
    /** Gives the user another name in the current team. */
    async renameMember({ getters: { curMember: member } }, name: string) {
      if (!member) return;
      try {
        const request = { user_uin: member.getUin(), record_name: name };
        await teamServices('ZYVO_TEAM').send('ZyvoTeamUserModify', request);
        member.setName(name);
        zvToast.ok('重命名成功');
      } catch (error) {
        zvToast.error(failureText(error));
      }
    },
  },
});
