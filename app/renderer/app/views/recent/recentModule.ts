/*
 * Holds the recent activity as a tree of days, activities and items, and carries out what the
 * view's menus and page ask of it. Three levels are paged separately: the listing brings days, a
 * day brings its further activities, and `nextPageOfFeed` brings the items of one activity. The
 * open pop is shared state: it holds back catching up, and a removal has to reach its activity as
 * well as the tree.
 */
import { report } from '@shared/base/report';
import { textClipboard } from '@shared/base/textClipboard';
import { afterNaming } from '@shared/model/afterNaming';
import type { ShareLinkNode } from '@shared/model/shareLinkNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { tellFailure, zvToast, type MenuEntry, type Position } from '@shared/ui';
import { defineModule } from '@core/defineModule';
import { catchUp, type Listing } from '@core/listing';
import { store } from '@core/store';
import { activatedAs, showAreaMenu, uploadActions } from '../recipe';
import type { DayFeed } from './dayFeed';
import type { FeedKid, FeedNode } from './feedNode';
import { daysListing, nextPageOfFeed } from './feedPages';
import { RecentRootNode } from './recentRootNode';

declare module '@core/store' {
  interface ViewModules {
    recent: typeof recentModule;
  }
}

interface RecentState {
  modAlias: string;
  rootNode: RecentRootNode;
  listing: Listing<DayFeed, RecentRootNode>;
  /** The activity whose pop is open. */
  curPopFeed: FeedNode | undefined;
  menuItems: MenuEntry[];
}

/** What the user did lately, day by day. */
export const recentModule = defineModule({
  // A factory, so that each registration of the module gets a tree and a listing of its own.
  state: (): RecentState => ({
    modAlias: 'recent',
    rootNode: new RecentRootNode(),
    listing: daysListing(),
    curPopFeed: undefined,
    menuItems: [
      { name: '刷新', method: 'refresh' },
      { name: '上传文件', method: 'uploadFile' },
      { name: '上传文件夹', method: 'uploadFolder' },
    ],
  }),

  getters: { activated: activatedAs('recent') },

  mutations: {
    // Undefined closes the pop.
    setCurPopFeed(state, feed: FeedNode | undefined) {
      state.curPopFeed = feed;
    },
    // The listing stops before the tree is emptied, so that it isn't still filling what is being
    // cleared.
    forget({ listing, rootNode }) {
      listing.stop();
      rootNode.removeAll();
    },
    remove(state, items: FeedKid[]) {
      // The pop's activity is added by hand, as it may no longer be part of the tree.
      const files = [...state.rootNode.getKidFeeds(), state.curPopFeed].flatMap(
        (feed) => feed?.getKidFiles() ?? [],
      );
      const ids = new Set(items.map((item) => item.getId()));
      const named = files.find((file) => file.isRenaming() && ids.has(file.getId()));
      // A file that is just being renamed comes first: when `afterNaming` takes the removal over,
      // nothing is removed now, and its callback commits the same items again.
      if (named && afterNaming(named, () => store.commit('recent/remove', items))) return;
      state.rootNode.removeItems(items);
      // The list may have been loaded anew behind the pop.
      state.curPopFeed?.removeNodes(items);
      // An emptied pop closes. Without an open pop the comparison is with undefined and nothing
      // happens.
      if (state.curPopFeed?.getKidNodes().length === 0) state.curPopFeed = undefined;
    },
  },

  actions: {
    /** From the newest day on. */
    loadDays: ({ state }) => state.listing.load(state.rootNode),
    /** Until the pop closes its list stays as it is, or what is selected far down would be so no more. */
    catchUp: async ({ state, rootState }) =>
      !state.curPopFeed && catchUp(state.listing, state.rootNode, rootState.userInfo.main_dir_key),
    /** The days behind those that are held. */
    loadDaysFeeds: ({ state }) => state.listing.loadMore(),
    retryLoad: ({ state }) => state.listing.retry(),
    refresh(): Promise<void> {
      report.hot('ctxmenu_refresh');
      return this.dispatch('loadDays');
    },

    loadOneDayFeeds: (_context, day: DayFeed) => day.loadMore(),
    // The ways to load items differ in what a failure does: this one shows it, `loadMoreOf`
    // answers false without a word, and `loadAllFeedDetail` passes it on to the caller.
    loadMoreFeedDetail: (_context, feed: FeedNode) => nextPageOfFeed(feed).catch(tellFailure),
    loadMoreOf: (_context, feed: FeedNode): Promise<boolean> =>
      nextPageOfFeed(feed).then(
        () => true,
        () => false,
      ),
    /** Rejects with the failure of any page. */
    async loadAllFeedDetail(_context, feed: FeedNode): Promise<FeedNode> {
      // One page after the other, since each request goes on from the version that the last answer
      // brought. Pages that came before a failure are kept, so another call resumes there.
      while (!feed.isLoadDone()) await nextPageOfFeed(feed);
      return feed;
    },

    async hideFeed({ state }, feeds: FeedNode[]): Promise<void> {
      const feedIds = feeds.map((feed) => Number(feed.getId()));
      try {
        await diskServices('PERSON').deleteFeed({ feedIds });
      } catch (error) {
        // The activities stay in the tree when the service refuses.
        return tellFailure(error);
      }
      // Goes through the root and not the single days, so that a fully loaded day disappears with
      // its last activity.
      state.rootNode.removeFeeds(feeds);
      zvToast.ok('隐藏成功');
    },

    copyShare(_context, [feed]: FeedNode[]): void {
      // The cast rests on the menus, which offer `copyShare` just where the one selected activity
      // is a share.
      const link = feed?.getKidNodes()[0] as ShareLinkNode;
      if (textClipboard.copy(link.getRawUrl())) zvToast.ok('复制成功，粘贴给您的朋友吧');
      else zvToast.error('复制失败，请重试');
    },

    showEmptyContextMenu({ state }, position: Position): void {
      showAreaMenu(state.modAlias, state.menuItems, position);
    },
    ...uploadActions,
  },
});
