/** The working kit of the main window: what every view is built from. */
export * from './dialogs';
export * from './menus';
export * from './pieces';
export type { DragdropBinding } from './directives/dragdrop';
export { vFocus } from './directives/focus';
export { vLazyImage } from './directives/lazyImage';
export { vPlaceholder } from './directives/placeholder';
export { vScrollBottom } from './directives/scrollBottom';
export { default as ZvIcon } from './icons/ZvIcon.vue';
export { default as ZvCheckbox } from './items/ZvCheckbox.vue';
export type { FilterItem, ListColumn, ListHeader, SortChoice } from './list/listHeader';
export { default as ZvList } from './list/ZvList.vue';
export { kitPlugin } from './plugin';
export { vSelectBox, type SelectBoxBinding } from './selection/selectBox';
export { vSelectItem } from './selection/selectItem';
export type { SortEntry, SortInfo } from './thumbs/sortInfo';
export { default as ZvThumbList } from './thumbs/ZvThumbList.vue';
export { default as ZvTree } from './tree/ZvTree.vue';
