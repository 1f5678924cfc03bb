/*
 * Keeps the record of the team shown on the info page, loads it and sends changes to it. Switching
 * teams clears the old record and sets the new node but requests nothing; loadTeamInfo does that,
 * directly or through catchUp and refresh. Each load marks itself in latestLoad, which lives
 * outside the state, and an answer whose mark has been replaced or cleared is dropped. Changes
 * hold on to the team they were asked for and write to the shown record only if that team is still
 * the current one.
 */
import type { SdkError } from '@bridge';
import type { TeamData } from '@protocol';
import { unasked } from '@shared/requests/asked';
import { choose } from '@shared/requests/choose';
import type { TeamService } from '@shared/requests/teamService';
import { tellFailure, zvToast, type MenuEntry, type Position } from '@shared/ui';
import { defineModule } from '@core/defineModule';
import { requestsFor, type TeamNode } from '@features/team';
import { activatedAs, showAreaMenu, tellOutcome } from '../recipe';

declare module '@core/store' {
  interface ViewModules {
    teamInfo: typeof teamInfoModule;
  }
}

interface TeamInfoState {
  modAlias: string;
  menuItems: MenuEntry[];
  curTeamNode: TeamNode | undefined;
  /**
   * While this is true, a further loadTeamInfo returns at once.
   */
  loading: boolean;
  /**
   * Set by a successful load, and then keeps loadTeamInfo from asking again until catchUp or reset
   * clears it.
   */
  loadDone: boolean;
  failure: SdkError | undefined;
  /** The record of the current team. */
  teamInfo: TeamData | undefined;
}

/**
 * The keys are the option names sent in a request, the values the fields of the record that hold
 * the same flags.
 */
const watermarks = {
  viewWatermark: 'view_watermark_flag',
  shareWatermark: 'share_watermark_flag',
} as const;

/** Only the latest load's answer counts. */
let latestLoad: symbol | undefined;

/** The record of the current team, and its changes. An answer changes the team it was asked for. */
export const teamInfoModule = defineModule({
  state: (): TeamInfoState => ({
    modAlias: 'teamInfo',
    menuItems: [{ name: '刷新', method: 'refresh' }],
    curTeamNode: undefined,
    loading: false,
    loadDone: false,
    failure: undefined,
    teamInfo: undefined,
  }),

  getters: {
    activated: activatedAs('teamInfo'),
  },

  mutations: {
    setCurTeamNode(state, team: TeamNode) {
      state.curTeamNode = team;
    },
    saveTeamInfo(state, record: TeamData) {
      state.teamInfo = record;
    },
    setCreaterName({ teamInfo }, name: string) {
      if (teamInfo) teamInfo.creater_name = name;
    },
    // Clearing latestLoad makes a load under way drop its answer. Such a load returns without
    // touching loading, so loading has to be cleared here, or the next team could never load.
    reset(state) {
      latestLoad = undefined;
      Object.assign(state, {
        loading: false,
        loadDone: false,
        failure: undefined,
        teamInfo: undefined,
      });
    },
  },

  actions: {
    teamSwitch({ commit }, team: TeamNode) {
      commit('reset');
      commit('setCurTeamNode', team);
    },

    async loadTeamInfo({ state, commit }) {
      const team = state.curTeamNode;
      if (!team || state.loading || state.loadDone) return;
      // A symbol is unique, so two loads of the same team are told apart as well.
      const load = Symbol();
      latestLoad = load;
      state.loading = true;
      state.failure = undefined;
      try {
        const { team_data } = await unasked(() => requestsFor(team).fetchTeamInfo());
        if (latestLoad !== load) return;
        commit('saveTeamInfo', team_data!);
        // Other managers rename it, too.
        team.setRecord({ team_data });
        state.loadDone = true;
      } catch (error) {
        // A failure of an abandoned load must not show up under the team that came after it.
        if (latestLoad !== load) return;
        state.failure = error as SdkError;
        // What is shown says so below.
        if (!state.teamInfo) tellFailure(error);
      }
      // Reached by the latest load alone: an abandoned one has returned above and can't end the
      // loading of its successor.
      state.loading = false;
    },

    async retryLoad() {
      await this.dispatch('loadTeamInfo');
    },

    /** Reads the record again; the one that is shown stays until then. */
    async catchUp({ state }) {
      // Without this the guard in loadTeamInfo would turn the call away. If a load is already
      // under way, its answer serves instead.
      state.loadDone = false;
      await this.dispatch('loadTeamInfo');
    },

    // The team is taken before the wait, as the user may switch meanwhile. A refusal rejects the
    // action, and neither the new name nor the toast follows.
    async modifyTeamName({ state }, teamName: string) {
      const { curTeamNode: team } = state;
      await modify(state, { teamName }, { team_name: teamName });
      team!.setName(teamName);
      zvToast.ok('修改成功');
    },

    async modifyMail({ state }, mailAddress: string) {
      await modify(state, { mailAddress }, { mail_addr: mailAddress });
      zvToast.ok('修改成功');
    },

    /** Answers whether it holds now. */
    modifyPhone: ({ state }, phoneNumber: string): Promise<boolean> =>
      tellOutcome(modify(state, { phoneNumber }, { phone_number: phoneNumber }), '修改成功'),

    // Needs a loaded record, since the creator's uin comes from it.
    async modifyCreaterName({ state, commit }, name: string) {
      const team = state.curTeamNode!;
      const uin = state.teamInfo!.creater_uin!;
      await requestsFor(team).modifyMember({ uin, name });
      zvToast.ok('修改成功');
      team.getMember(uin)?.setName(name);
      // After a switch the shown record belongs to another team, whose creator must keep their
      // name.
      if (state.curTeamNode !== team) return;
      commit('setCreaterName', name);
      this.root.dispatchIfLoaded('teamFile/handleOwnerRename');
    },

    async toggleWatermark({ state }, option: keyof typeof watermarks) {
      const team = state.curTeamNode!;
      const flag = watermarks[option];
      const wasOn = Boolean(state.teamInfo![flag]);
      const request = choose({
        of: `${team.getTeamUin()} ${flag}`,
        from: wasOn,
        to: !wasOn,
        // The node takes the value even after a switch; the shown record takes it only while it is
        // still this team's.
        show(isOn) {
          team.setTeamData(flag, isOn);
          if (state.curTeamNode === team && state.teamInfo) state.teamInfo[flag] = isOn;
        },
        send: (isOn) => requestsFor(team).modifyTeamInfo({ [option]: isOn }),
      });
      await tellOutcome(request, '修改成功');
    },

    showEmptyContextMenu({ state }, position: Position) {
      showAreaMenu(state.modAlias, state.menuItems, position);
    },

    // Unlike catchUp, this drops the shown record before the new one is there.
    async refresh({ commit }) {
      commit('reset');
      await this.dispatch('loadTeamInfo');
    },
  },
});

/**
 * Rejects when the request does, leaving the record as it was. Without a loaded record the changed
 * fields go into a throwaway object.
 */
async function modify(
  state: TeamInfoState,
  change: Parameters<TeamService['modifyTeamInfo']>[0],
  changed: Partial<TeamData>,
): Promise<void> {
  const team = state.curTeamNode!;
  await requestsFor(team).modifyTeamInfo(change);
  // The record may have come anew meanwhile, from before the change.
  if (state.curTeamNode === team) Object.assign(state.teamInfo ?? {}, changed);
}
