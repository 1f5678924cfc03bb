/**
 * The working kit of the main window: what every view is built from.
 *
 * A list of anything has `ListItem`s in an `ItemCollection`, which a `Listing` fills. `useItemList` selects
 * and draws them in a `ZvItemBox`, each with its `itemAttributes`; where one of many rows is only chosen,
 * `useChoiceBox` draws those in view.
 *
 * - A name from outside is shown by `ZvName`, or by `shownName` where only text can stand.
 * - Every key is for the selected items, or else for the one that shows the keyboard: who carries one out
 *   begins with `selectForKey`.
 * - A click is for what was pressed, though a list that comes anew has moved it: `clickedItem` where an
 *   element may draw another item by then.
 */
export * from './pieces';
export { inRefChild, traverseVC } from './directives/componentTree';
export { dropsInto, type DragdropBinding } from './directives/dragdrop';
export { vScrollBottom } from './directives/scrollBottom';
export { default as ZvChecker } from './items/ZvChecker.vue';
export { default as ZvCheckbox } from './items/ZvCheckbox.vue';
export { clickedItem, type ItemEvents } from './items/itemClicks';
export { itemDrag } from './items/itemDrag';
export { useItem } from './items/useItem';
export { cells } from './list/cells';
export { useItemList, type ItemList, type ItemListEvents } from './list/itemList';
export { keepFilled } from './list/keepFilled';
export { leaveKeysToItems } from './list/leaveKeysToItems';
export { selectForKey } from './list/listBox';
export { elementOfKey } from './list/placesInView';
export type { ListColumn, ListHeader, SortChoice } from './list/listHeader';
export { default as ZvItemBox } from './list/ZvItemBox.vue';
export { default as ZvList } from './list/ZvList.vue';
export { kitPlugin } from './plugin';
export { awaitsAll, CATCH_UP } from './selection/nodeSelection';
export type { GroupNode } from './pops/groupNode';
export { cleanMarkup, noteHtml } from './pops/noteHtml';
export { default as ZvPop } from './pops/ZvPop.vue';
export type { SortEntry } from './thumbs/sortInfo';
export { default as ZvThumbList } from './thumbs/ZvThumbList.vue';
export { default as ZvTree } from './tree/ZvTree.vue';
export { default as ZvFlowList } from './flow/ZvFlowList.vue';
export { default as ZvFlowRows } from './flow/ZvFlowRows.vue';
export { default as ZvFlowRow } from './flow/ZvFlowRow.vue';
export { default as ZvItemPicture } from './items/ZvItemPicture.vue';
export { default as ZvPictureStrip } from './flow/ZvPictureStrip.vue';
export { default as ItemNameField } from './items/ItemNameField.vue';
export { default as ZvListHeader } from './list/ZvListHeader.vue';
export { groupTitle } from './pops/groupNode';
export { default as ZvFlowButton } from './flow/ZvFlowButton.vue';
export * from './form';
export { isMailAddress, splitAddresses } from './form/mailAddress';
export type { EmailTag } from './form/emailTag';
export { default as ZvEmail } from './form/ZvEmail.vue';
