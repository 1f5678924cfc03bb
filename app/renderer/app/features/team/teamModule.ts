import type { SdkError } from '@bridge';
import type { TeamItem } from '@protocol';
import { dropKeysUntilPause } from '@shared/base/dropKeys';
import { shownName } from '@shared/base/shownName';
import { storage } from '@shared/base/storage';
import { account } from '@shared/requests/account';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { namespace as searchServices } from '@shared/requests/searchServices';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { keepQuietAbout } from '@shared/requests/teamRefusals';
import { namespace as teamServices } from '@shared/requests/teamServices';
import { closeOpened, tellFailure, UNTIL_READ, zvContextmenu, zvToast } from '@shared/ui';
import { defineModule } from '@core/defineModule';
import { emitter } from '@core/emitter';
import { router } from '@core/router';
import type { ModuleShape } from '@core/storeTypes';
import { requestsFor } from './requestsFor';
import type { TeamGroup } from './teamGroup';
import type { TeamMember } from './teamMember';
import { TeamNode } from './teamNode';

declare module '@core/store' {
  interface StoreModules {
    team: typeof teamModule;
  }
}

declare module '@core/windowEvents' {
  interface WindowEvents {
    /** The first current team is known and can be asked. */
    'team:ready': [team: TeamNode];
    /** Another team is current; not sent when the user goes to the own drive. */
    'team:switch': [team: TeamNode];
    /** The user has been put out of the current team. */
    'team:lost': [];
  }
}

declare module '@core/viewContracts' {
  interface ExpectedViewModules {
    teamMember: ModuleShape<
      object,
      object,
      { setCurGroup: (state: never, group: TeamGroup) => void },
      object
    >;
    teamInfo: ModuleShape<
      object,
      object,
      { setCreaterName: (state: never, name: string) => void },
      object
    >;
  }
}

interface TeamState {
  curModAlias: string;
  teamList: TeamNode[];
  /** The first current team has been chosen. */
  loaded: boolean;
  /** None after a switch to the own drive; whether a team is shown is `control.diskMode`. */
  curTeamNode: TeamNode | undefined;
  /** The members of the current team have come, or could not be loaded. */
  memberLoadDone: boolean;
  /** Why they could not. */
  memberFailure: SdkError | undefined;
  unreadInfo: { unread_notice_count: number; unprocessed_notice_count: number };
}

const RECENT_TEAM = 'recent_team_key';

/** The latest member request of each team: only its answer counts. */
const memberLoads = new WeakMap<TeamNode, symbol>();

/** The user's team spaces, the current one with its members, and its notice counts. */
export const teamModule = defineModule({
  state: (): TeamState => ({
    curModAlias: 'team',
    teamList: [],
    loaded: false,
    curTeamNode: undefined,
    memberLoadDone: false,
    memberFailure: undefined,
    unreadInfo: { unread_notice_count: 0, unprocessed_notice_count: 0 },
  }),

  getters: {
    /** The user as a member; none until the members have come. */
    curMember: ({ curTeamNode }): TeamMember | undefined =>
      curTeamNode?.getMember(account.getUin()),
    /** Bytes, of the current team. */
    spaceLeft({ curTeamNode }): number {
      const { total_space = 0, used_space = 0 } = curTeamNode?.getTeamData() ?? {};
      return total_space - used_space;
    },
  },

  mutations: {
    setUnreadInfo(
      { unreadInfo },
      counts: { unread_notice_count?: number; unprocessed_notice_count?: number },
    ) {
      const { unread_notice_count: unread, unprocessed_notice_count: unprocessed } = counts;
      if (typeof unread === 'number') unreadInfo.unread_notice_count = unread;
      if (typeof unprocessed === 'number') unreadInfo.unprocessed_notice_count = unprocessed;
    },
    /** So many notices have been decided. */
    processNotice({ unreadInfo }, count: number) {
      const left = unreadInfo.unprocessed_notice_count - count;
      unreadInfo.unprocessed_notice_count = Math.max(left, 0);
    },
  },

  actions: {
    async loadUserTeamList() {
      try {
        const answer = await teamServices('ZYVO_TEAM').fetchUserTeamList();
        await this.dispatch('initTeam', answer.user_team_data_list);
      } catch (error) {
        tellFailure(error);
      }
    },

    /** Teams are joined in the browser, and managers change what the user may do meanwhile. */
    async catchUp({ state }): Promise<void> {
      const answer = await teamServices('ZYVO_TEAM')
        .fetchUserTeamList()
        .catch(() => undefined);
      if (!answer) return;
      const records = answer.user_team_data_list;
      if (!state.loaded) {
        await this.dispatch('initTeam', records);
        return;
      }
      state.teamList = records.map((record) => {
        const team = withUin(state.teamList, record.team_uin ?? 0);
        team?.setRecord(record);
        return team ?? new TeamNode(record);
      });
      const isIn = state.teamList.some((team) => team === state.curTeamNode);
      if (state.curTeamNode !== undefined && !isIn) return this.dispatch('leaveLostTeam');
      void this.dispatch('followNotices');
      await this.dispatch('catchUpMembers');
    },

    /** The user has been put out of the current team: from where it was shown, the way leads home. */
    leaveLostTeam({ state }): void {
      const name = state.curTeamNode?.getName() ?? '';
      keepQuietAbout(state.curTeamNode?.getTeamUin());
      const wasShown = this.root.state.control.diskMode === 'team';
      emitter.emit('team:lost');
      // What they are about would else be asked of the drive, which knows no such item.
      if (wasShown) {
        closeOpened();
        zvContextmenu.hide();
        (document.activeElement as HTMLElement | null)?.blur();
      }
      void this.dispatch('switchTeam');
      if (!wasShown) return;
      dropKeysUntilPause();
      this.root.commit('control/triggerSearching', { searching: false });
      this.root.commit('control/triggerSelectionMode', false);
      this.root.commit('nav/switchModule', { mod: { alias: 'disk', path: '/disk' } });
      // The refusals that led here say the same, in words of their own.
      zvToast.clear();
      zvToast.warn({ message: `你已不在团队“${shownName(name)}”中`, ...UNTIL_READ });
    },

    /** Chooses the first current team. Whoever has no such team is shown the own drive. */
    initTeam({ state }, records: TeamItem[]) {
      state.teamList = records.map((record) => new TeamNode(record));
      const address = teamAddress();
      const team = address ? teamOfAddress(state.teamList, address.uin) : state.teamList[0];
      if (address && !team) void router.replace('/disk');
      if (address && team) this.root.commit('control/switchDiskMode', 'team');
      state.curTeamNode = team ?? state.teamList[0];
      if (!state.curTeamNode) return;

      workFor(state.curTeamNode);
      state.loaded = true;
      this.root.commit('control/setHasTeam', true);
      void this.dispatch('loadAllMemberGroup');
      void this.dispatch('loadUreadNoticeCount');
      emitter.emit('team:ready', state.curTeamNode);
    },

    /** Without a team it switches to the own drive. */
    switchTeam({ state }, team?: TeamNode) {
      state.curTeamNode = team;
      this.root.commit('control/switchDiskMode', team ? 'team' : 'person');
      if (!team) return;
      keepQuietAbout(undefined);
      storage.set(RECENT_TEAM, team.getId());
      workFor(team);
      state.unreadInfo = { unread_notice_count: 0, unprocessed_notice_count: 0 };
      emitter.emit('team:switch', team);
      void this.dispatch('loadAllMemberGroup');
      void this.dispatch('loadUreadNoticeCount');
      void this.dispatch('catchUp');
    },

    switchTeamByTeamUin({ state }, teamUin: number | string) {
      void this.dispatch('switchTeam', withUin(state.teamList, teamUin));
    },

    /** Once for each team, unless its members have been emptied. */
    async loadAllMemberGroup({ state }) {
      const team = state.curTeamNode;
      state.memberLoadDone = !team || team.getMemberCount() > 0;
      state.memberFailure = undefined;
      if (!team || state.memberLoadDone) return;

      const load = Symbol();
      memberLoads.set(team, load);
      const isLatest = () => memberLoads.get(team) === load;
      const isCurrent = () => isLatest() && state.curTeamNode === team;
      try {
        const answer = await requestsFor(team).fetchMemberGroupInfo();
        if (isLatest()) team.formatMemberGroupInfo(answer);
        if (isCurrent()) this.root.commitIfLoaded('teamMember/setCurGroup', team.getGroupAll());
      } catch (error) {
        if (isCurrent()) {
          state.memberFailure = error as SdkError;
          tellRefusal(error);
        }
      }
      if (isCurrent()) state.memberLoadDone = true;
    },

    /** Takes over who has come into the current team since, and who has left it. */
    async catchUpMembers({ state: { curTeamNode: team, memberLoadDone } }): Promise<void> {
      const isLoaded = () => team!.getMemberCount() > 0;
      if (!team) return;
      if (!isLoaded()) return memberLoadDone ? this.dispatch('loadAllMemberGroup') : undefined;
      const service = requestsFor(team);
      const answer = await service.fetchMemberGroupInfo().catch(() => undefined);
      if (answer && isLoaded()) team.updateMembers(answer);
    },

    async loadUreadNoticeCount({ state, commit }) {
      const team = state.curTeamNode;
      if (!team) return;
      try {
        const counts = await requestsFor(team).fetchUnreadNoticeCount();
        if (state.curTeamNode === team) commit('setUnreadInfo', counts);
      } catch (error) {
        if (state.curTeamNode === team) tellRefusal(error);
      }
    },

    /** A new notice may tell of rights that the user has won or lost: what the window offers follows. */
    async followNotices({ state, commit }) {
      const team = state.curTeamNode;
      if (!team) return;
      const service = requestsFor(team);
      const counts = await service.fetchUnreadNoticeCount().catch(() => undefined);
      if (!counts || state.curTeamNode !== team) return;
      const isNew = (counts.unread_notice_count ?? 0) > state.unreadInfo.unread_notice_count;
      commit('setUnreadInfo', counts);
      if (isNew) await this.dispatch('catchUp');
    },

    /** Reads anew how much space the team uses that is on the screen. A failure leaves the old figure. */
    async loadUsedSpace({ state: { curTeamNode: team } }) {
      if (!team || this.root.state.control.diskMode !== 'team') return;
      const service = requestsFor(team);
      const answer = await service.fetchTeamInfo().catch(() => undefined);
      const { used_space, total_space } = answer?.team_data ?? {};
      if (used_space !== undefined) team.setTeamData('used_space', used_space);
      if (total_space !== undefined) team.setTeamData('total_space', total_space);
    },

    /** Gives the user another name in the current team. */
    async renameMember({ state, getters: { curMember: member } }, name: string) {
      const team = state.curTeamNode;
      if (!team || !member) return;
      await requestsFor(team).modifyMember({ uin: member.getUin(), name });
      member.setName(name);
      zvToast.ok('重命名成功');
      if (state.curTeamNode !== team) return;
      if (member.isCreater()) this.root.commitIfLoaded('teamInfo/setCreaterName', name);
      this.root.dispatchIfLoaded('teamFile/handleOwnerRename');
    },
  },
});

/** That the service is away is said by the shown page. Once it is back, `catchUp` asks again. */
function tellRefusal(error: unknown): void {
  if ((error as SdkError).ret >= 0) tellFailure(error);
}

/** From now on the requests for "the team" go to this one. */
function workFor(team: TeamNode): void {
  for (const services of [diskServices, teamServices, shareServices, searchServices]) {
    void services('ZYVO_TEAM').setTeamUin(team.getTeamUin());
  }
}

/** None when the window doesn't show a page of team spaces; no uin when it names no team. */
function teamAddress(): { uin?: string } | undefined {
  const [, first, uin] = router.options.history.location.split('/');
  return first === 'team' ? { uin } : undefined;
}

function teamOfAddress(teams: TeamNode[], uin?: string): TeamNode | undefined {
  if (uin) return withUin(teams, uin);
  const recent = storage.get(RECENT_TEAM);
  return teams.find((team) => team.getId() === recent) ?? teams[0];
}

function withUin(teams: TeamNode[], uin: number | string): TeamNode | undefined {
  return teams.find((team) => team.getTeamUin() === Number(uin));
}
