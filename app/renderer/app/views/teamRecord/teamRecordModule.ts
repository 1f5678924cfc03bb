/*
 * Holds one page of the current team's records and the filters that chose it. Switching the type,
 * searching and changing the dates commit a filter, which also goes back to the first page, and
 * then load; changePage moves the start by itself. loadRecordList sends the filters as they stand
 * and replaces the records with the answer. If it fails, the records shown before stay, with the
 * error kept beside them.
 */
import type { SdkError } from '@bridge';
import type { TeamRecord } from '@protocol';
import { unasked } from '@shared/requests/asked';
import { tellFailure, type Position } from '@shared/ui';
import { defineModule } from '@core/defineModule';
import { requestsFor, type TeamNode } from '@features/team';
import { activatedAs, showAreaMenu } from '../recipe';

declare module '@core/store' {
  interface ViewModules {
    teamRecord: typeof teamRecordModule;
  }
}

interface Filters {
  loadParams: { start: number; count: number };
  keyword: string;
  /** Milliseconds, the end excluded; 0: without a bound. */
  timeInterval: { beginTime: number; endTime: number };
  /** None: all. */
  opTypeList: number[];
}

interface RecordState extends Filters {
  modAlias: string;
  recordList: TeamRecord[];
  /** Of all pages. */
  totalCount: number;
  /**
   * Undefined until the first team is set; loadRecordList does nothing until then.
   */
  curTeamNode: TeamNode | undefined;
  /** How often all filters were taken away; their fields begin anew with it. */
  resetCount: number;
  /**
   * Set by each load that starts, cleared by the latest one alone.
   */
  loading: boolean;
  /** Why the latest page did not come. */
  failure: SdkError | undefined;
}

/** The load that the list waits for; answers to any other come too late. */
let latestLoad: symbol | undefined;

/** One page of what members did in the current team. */
export const teamRecordModule = defineModule({
  state: (): RecordState => ({
    modAlias: 'teamRecord',
    curTeamNode: undefined,
    resetCount: 0,
    loading: false,
    failure: undefined,
    ...allRecords(),
  }),

  getters: {
    activated: activatedAs('teamRecord'),
    menuItems: () => [{ name: '刷新', method: 'refresh' }],
  },

  mutations: {
    setCurTeamNode(state, team: TeamNode) {
      state.curTeamNode = team;
    },
    saveRecordList(state, records: TeamRecord[] | undefined) {
      state.recordList = records ?? [];
    },
    /** Each change of a filter begins with the first page. */
    filter(state, filters: Partial<Filters>) {
      Object.assign(state, filters, { loadParams: firstPage() });
    },
    // The team, loading and failure are not among these fields and stay as they are.
    resetAll(state) {
      Object.assign(state, allRecords());
      state.resetCount += 1;
    },
  },

  actions: {
    teamSwitch({ commit }, team: TeamNode) {
      commit('setCurTeamNode', team);
      commit('resetAll');
    },
    async catchUp() {
      await this.dispatch('loadRecordList');
    },

    async loadRecordList({ state, commit }) {
      if (!state.curTeamNode) return;
      // Searching for "a" and at once for "b" makes two symbols. When the answer for "a" comes,
      // latestLoad is already that of "b", so it is dropped and loading stays true for the load
      // still under way.
      const load = (latestLoad = Symbol());
      const { loadParams, keyword, timeInterval, opTypeList } = state;
      // One flat object: start and count, the keyword, beginTime and endTime, and the types. It is
      // built before the wait, so a later change of a filter does not alter it.
      const filters = { ...loadParams, keyword, ...timeInterval, opTypeList };
      Object.assign(state, { loading: true, failure: undefined });
      try {
        const service = requestsFor(state.curTeamNode);
        const page = await unasked(() => service.fetchTeamRecordList(filters));
        if (load !== latestLoad) return;
        commit('saveRecordList', page.record_list);
        state.totalCount = page.total_count ?? 0;
      } catch (error) {
        // A late failure is dropped as well, or it would stand beside the records of a newer load.
        if (load !== latestLoad) return;
        state.failure = error as SdkError;
        // What is shown says so below.
        if (state.recordList.length === 0) tellFailure(error);
      }
      // Reached after success and failure alike, but not by a load that was overtaken.
      state.loading = false;
    },

    async retryLoad() {
      await this.dispatch('loadRecordList');
    },

    async switchOpType({ commit }, opTypeList: number[]) {
      commit('filter', { opTypeList });
      await this.dispatch('loadRecordList');
    },
    async search({ commit }, keyword: string) {
      commit('filter', { keyword });
      await this.dispatch('loadRecordList');
    },
    async changeDate({ commit }, timeInterval: Filters['timeInterval']) {
      commit('filter', { timeInterval });
      await this.dispatch('loadRecordList');
    },
    /** Pages count from 0. */
    async changePage({ state }, page: number) {
      // With 20 to a page, page 2 starts at 40. A total of 45 has such a page and it is loaded; a
      // total of 40 ends before it, so no request goes out.
      const { count } = state.loadParams;
      state.loadParams = { start: page * count, count };
      if (state.totalCount > page * count) await this.dispatch('loadRecordList');
    },

    showEmptyContextMenu({ state }, position: Position): void {
      showAreaMenu(state.modAlias, [{ name: '刷新', method: 'refresh' }], position);
    },
    async refresh({ commit }) {
      // No filter changes, but the start goes back to 0. The list is emptied before the load, so a
      // failure is told by tellFailure and not just kept in the state.
      commit('filter', {});
      commit('saveRecordList', []);
      await this.dispatch('loadRecordList');
    },
  },
});

/**
 * Serves both the initial state and resetAll. It builds new objects on every call, so a reset
 * never hands back an array that was in use before.
 */
function allRecords(): Filters & { recordList: TeamRecord[]; totalCount: number } {
  return {
    loadParams: firstPage(),
    keyword: '',
    timeInterval: { beginTime: 0, endTime: 0 },
    opTypeList: [],
    recordList: [],
    totalCount: 0,
  };
}

/**
 * The size of a page is set here alone; changePage carries count over.
 */
function firstPage() {
  return { start: 0, count: 20 };
}
