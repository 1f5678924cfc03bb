/** What the views that browse files are built from. */
export { useItemView, type ItemView, type ItemViewOptions } from './itemView';
export { default as ItemViewPage } from './ItemViewPage.vue';
export { createLibraryListing, Library, loadPage } from './libraryListing';
export { editLocally } from './localEdit';
export { commonToolbarItems, downloadEntry, onlyShown } from './menuEntries';
export { sortReverseFor } from './sortDirection';
export { createViewModule, showEmptyMenu, type ViewOptions, type ViewState } from './viewModule';
export { whenLoaded } from './whenLoaded';
