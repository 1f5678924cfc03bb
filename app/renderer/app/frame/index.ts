/** The frame of the main window. */
export { layoutModule, type LayoutState } from './layoutModule';
export type { ModuleRecord } from './moduleMenus';
export { navModule, type NavState } from './navModule';
export { default as ZvMain } from './ZvMain.vue';
