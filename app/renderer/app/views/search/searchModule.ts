import type { SdkError } from '@bridge';
import { namespace } from '@shared/base/console';
import { noticeTokenEnd } from '@shared/requests/safeTokenEnd';
import { namespace as searchServices } from '@shared/requests/searchServices';
import { say, tellFailure } from '@shared/ui';
import { defineModule } from '@core/defineModule';
import { catchUp } from '@core/listing';
import type { RootState } from '@core/store';
import { loadMoreOf } from '../recipe';
import { HitList, SearchType } from './hitList';
import { SearchNoteNode, type SearchNode } from './searchNodes';
import { storedHistory } from './storedHistory';

declare module '@core/store' {
  interface ViewModules {
    search: typeof searchModule;
  }
}

interface SearchState {
  hits: Record<SearchType, HitList>;
  /** Empty while no search is shown. */
  keyword: string;
  hisList: string[];
  /** Words offered under the search box. */
  tagList: string[];
  tagListLoaded: boolean;
  location: number;
}

export const SAFEBOX = 1;
const KEPT_KEYWORDS = 5;
const FULL_PAGE = 50;
const logger = namespace('search');

/** The search of the drive: four types at once, each with its own pages. */
export const searchModule = defineModule({
  state: (): SearchState => ({
    hits: { 0: new HitList(0), 8: new HitList(8), 9: new HitList(9), 10: new HitList(10) },
    keyword: '',
    hisList: storedHistory.load(),
    tagList: [],
    tagListLoaded: false,
    location: 0,
  }),

  getters: {
    activated: (_state, _getters, { control }): boolean => control.searching,
    /** Hits by name and by text, each item once. Later pages come below what is there. */
    normalNodes({ hits }): SearchNode[] {
      const lists = normalLists(hits);
      const all = [
        ...lists.flatMap((list) => list.getKidNodes().slice(0, list.firstPageSize)),
        ...lists.flatMap((list) => list.getKidNodes().slice(list.firstPageSize)),
      ];
      const listed = new Set<string>();
      return all.filter((node) => !listed.has(node.getId()) && listed.add(node.getId()));
    },
  },

  mutations: {
    removeTag(state, word: string) {
      state.tagList = state.tagList.filter((each) => each !== word);
    },
    removeHis(state, keyword: string) {
      keepHistory(
        state,
        state.hisList.filter((each) => each !== keyword),
      );
    },
    removeAllHis(state) {
      keepHistory(state, []);
    },
    /** An item may have been found in several ways. */
    remove({ hits }, nodes: SearchNode[]) {
      for (const list of Object.values(hits)) list.removeNodes(nodes);
      for (const node of nodes) if (node instanceof SearchNoteNode) node.removeNode();
    },
    reset(state) {
      for (const list of Object.values(state.hits)) list.reset();
      state.keyword = '';
    },
  },

  actions: {
    async onSearch({ state, rootState }, keyword: string): Promise<void> {
      if (!rootState.userInfo.loaded || !keyword) return;
      const { nav, safebox } = rootState;
      state.location = nav.curModAlias === 'safebox' && safebox?.status === 'opened' ? SAFEBOX : 0;
      // What is sought in the safebox tells what lies in it.
      if (state.location !== SAFEBOX) {
        const { hisList } = state;
        const isKnown = hisList.includes(keyword);
        keepHistory(state, isKnown ? hisList : [keyword, ...hisList].slice(0, KEPT_KEYWORDS));
        logger.log(`searching keyword: ${keyword}`);
      }
      await this.dispatch('doSearch', keyword);
    },

    async doSearch({ state, rootState }, keyword: string): Promise<void> {
      const { hits, location } = state;
      state.keyword = keyword;
      let hasTold = false;
      const failed = (error: SdkError) => {
        if (!hasTold) tellFailure(error);
        hasTold = true;
        noticeTokenEnd(error);
      };
      const search = { service: serviceOf(rootState), keyword, location, failed };
      const lists = Object.values(hits);
      say('正在搜索');
      await Promise.all(lists.map((list) => list.start(search)));
      while (state.keyword === keyword && lists.every(isEmpty) && lists.some(goesOn)) {
        await Promise.all(lists.filter(goesOn).map((list) => loadMoreOf(list.listing, list)));
      }
      if (state.keyword === keyword && !hasTold) say(foundText(lists));
      const tags = hits[SearchType.tag];
      const { length } = tags.getKidNodes();
      if (!tags.isLoadDone() && length > 0 && length < FULL_PAGE) {
        await this.dispatch('loadMoreByType', SearchType.name);
      }
    },

    /** Some hits may have gone with a folder, or only moved: those that are shown stay until others have come. */
    async catchUp({ state: { hits, keyword, location }, rootState }): Promise<boolean> {
      const top = keyword && topFolderOf(rootState, location);
      const lists = Object.values(hits);
      const answers = await Promise.all(lists.map((list) => catchUp(list.listing, list, top)));
      return answers.includes(true);
    },

    /** The names come first, then the texts. */
    loadMoreNormal: ({ state: { hits } }) =>
      normalLists(hits)
        .find((list) => !list.isLoadDone())
        ?.listing.loadMore(),
    /** Answers whether all hits by name and by text are listed. */
    async loadAllNormal({ state: { hits } }): Promise<boolean> {
      for (const { listing } of normalLists(hits)) if (!(await listing.loadAll())) return false;
      return true;
    },
    loadMoreOf: (_context, list: HitList) => loadMoreOf(list.listing, list),
    loadMoreByType: ({ state }, type: SearchType) => state.hits[type].listing.loadMore(),

    /** Asks again for the pages that failed. */
    async retryLoad({ state }): Promise<void> {
      const listings = Object.values(state.hits).map(({ listing }) => listing);
      await Promise.all(listings.filter((each) => each.hasFailed).map((each) => each.retry()));
    },

    /** A team has no tips. */
    async onFocus({ state, rootState }): Promise<void> {
      const isDue = !state.tagListLoaded && rootState.control.diskMode === 'person';
      if (isDue) await this.dispatch('loadSearchTipsList');
    },
    /** The panel follows the box's own focus. */
    onBlur(): void {},

    /** After a failure the next focus asks again. */
    async loadSearchTipsList({ state, rootState }): Promise<void> {
      const tips = await serviceOf(rootState)
        .fetchSearchTipsList()
        .catch(() => undefined);
      if (!tips) return;
      state.tagListLoaded = true;
      state.tagList = tips.tips_word_list ?? [];
    },
  },
});

/** Those whose hits stand in one list. */
function normalLists(hits: SearchState['hits']): HitList[] {
  return [hits[SearchType.name], hits[SearchType.text]];
}

const isEmpty = (list: HitList) => list.getKidNodes().length === 0;
/** A page without hits may be followed by one that has some. */
const goesOn = (list: HitList) => !list.isLoadDone() && !list.listing.hasFailed;

function foundText(lists: HitList[]): string {
  const found = new Set(lists.flatMap((list) => list.getKidNodes().map((node) => node.getId())));
  if (found.size === 0) return '未找到匹配文件';
  return lists.every((list) => list.isLoadDone())
    ? `找到 ${found.size} 项`
    : `找到 ${found.size} 多项`;
}

function serviceOf({ control }: RootState) {
  return searchServices(control.diskMode === 'person' ? 'PERSON' : 'ZYVO_TEAM');
}

function topFolderOf({ control, team, safebox, userInfo }: RootState, location: number) {
  if (control.diskMode === 'team') return team.curTeamNode?.getId();
  return location === SAFEBOX ? safebox?.rootNode?.getId() : userInfo.main_dir_key;
}

function keepHistory(state: SearchState, keywords: string[]): void {
  state.hisList = keywords;
  storedHistory.save(keywords);
}
