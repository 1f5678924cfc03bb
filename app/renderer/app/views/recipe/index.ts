/**
 * What the views that browse files are built from. A view is a folder beside this one, with a store module,
 * a page and its menus:
 *
 * - a flat one (`views/doc`) spreads `flatView({ alias, shown, source, … })` into `defineModule` and shows
 *   `ItemViewPage`. A library has `libraryOptions` and `libraryMenuItems`; where it is one plain list, it is
 *   a `libraryView` and a `LibraryPage`.
 * - one with folders (`views/disk`) spreads `folderView({ alias, space, … })`, calls `setRoot` and
 *   `loadRootFiles`, and shows `FolderViewPage`.
 * - a page of links is a `linkView` and a `LinkViewPage`.
 * - one whose items are no plain list of files puts `ViewPage` around a `ZvFlowList`, and has its menus from
 *   `useSelectionMenus`; its module has `activated` and `retryLoad`.
 * - a page of team spaces adds its module by `registerTeamView`. What it asks for goes out by
 *   `requestsFor(team)`, and an answer counts only while that team is still the page's.
 *
 * What a view writes behind the spread is its own. Its menus are `ItemEntry`s, whose `method` names an
 * operation. When what has the keyboard goes away, the shown view's items get it (`useUnclaimedKeys`).
 * `tests/wholeLists.test.ts` walks over every kind of list while others change it: a new kind goes there, too.
 */
export { default as BinPage } from './BinPage.vue';
export { flatView } from './flatView';
export { folderOptions } from './folderOptions';
export { followPath } from './folderTree';
export { folderView, setRoot, type FolderViewState } from './folderView';
export { default as FolderViewPage } from './FolderViewPage.vue';
export { useItemView } from './itemView';
export { default as ItemViewPage } from './ItemViewPage.vue';
export { useComeBack } from './comeBack';
export { afterNamingIn, leaveFolder } from './leaveFolder';
export { linkView } from './linkView';
export { default as LinkViewPage } from './LinkViewPage.vue';
export { libraryMenuItems, libraryToolbarItems } from './libraryMenus';
export { libraryOptions } from './libraryOptions';
export { librarySource } from './librarySource';
export { default as LibraryPage } from './LibraryPage.vue';
export { libraryView } from './libraryView';
export { loadMoreOf } from './loadMoreOf';
export { editEntry } from './localEdit';
export {
  commonToolbarItems,
  downloadEntry,
  onlyShown,
  pdfTransferEntry,
  type ItemEntry,
  type ViewEntry,
} from './menuEntries';
export type { ViewState } from './viewParts';
export { registerTeamView } from './teamView';
export { useUnclaimedKeys } from './unclaimedKeys';
export { whenLoaded } from './whenLoaded';
export { activatedAs, showAreaMenu, uploadActions } from './moduleParts';
export { default as ViewPage } from './ViewPage.vue';
export { notePopToolbar } from './popEntries';
export { useSelectionMenus } from './selectionMenus';
export { sendOperation } from './sendOperation';
export { tellOutcome } from './tellOutcome';
export { binListing, deleteForEver } from './recycleBin';
export { copyLink } from './copyLink';
