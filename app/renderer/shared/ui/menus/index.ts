export { useDropMenu } from './dropMenu';
export { entryByKey } from './menuKeys';
export type { MenuEntry, Position } from './menuEntry';
export { default as ZvMenuList } from './ZvMenuList.vue';
export { default as ZvToolbar } from './ZvToolbar.vue';
export { useOpenMenu } from './openMenus';
export { zvContextmenu } from './zvContextmenu';
