/** What the views that browse files are built from. */
export { default as BinPage } from './BinPage.vue';
export { flatView } from './flatView';
export { folderOptions } from './folderOptions';
export { folderView, setRoot, type FolderViewState } from './folderView';
export { default as FolderViewPage } from './FolderViewPage.vue';
export { useItemView } from './itemView';
export { default as ItemViewPage } from './ItemViewPage.vue';
export { useComeBack } from './comeBack';
export { leaveFolder } from './leaveFolder';
export { linkView } from './linkView';
export { default as LinkViewPage } from './LinkViewPage.vue';
export { libraryMenuItems, libraryToolbarItems } from './libraryMenus';
export { libraryOptions } from './libraryOptions';
export { Library, librarySource } from './librarySource';
export { default as LibraryPage } from './LibraryPage.vue';
export { libraryView } from './libraryView';
export { localEditEntry } from './localEdit';
export {
  commonToolbarItems,
  downloadEntry,
  onlyShown,
  pdfTransferEntry,
  type ItemEntry,
  type ViewEntry,
} from './menuEntries';
export type { ViewState } from './viewParts';
export { default as ViewTabs } from './ViewTabs.vue';
export { registerTeamView } from './teamView';
export { useUnclaimedKeys } from './unclaimedKeys';
export { whenLoaded } from './whenLoaded';
export { activatedAs, showAreaMenu, uploadActions } from './moduleParts';
export { default as ViewPage } from './ViewPage.vue';
export { notePopToolbar } from './popEntries';
export { useSelectionMenus } from './selectionMenus';
export { tellOutcome } from './tellOutcome';
export { binListing, deleteForEver } from './recycleBin';
export { copyLink } from './copyLink';
