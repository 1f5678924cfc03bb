/** The frame of the main window. */
export { layoutModule } from './layoutModule';
export { navModule } from './navModule';
export { default as ZvMain } from './ZvMain.vue';
