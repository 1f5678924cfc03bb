/** Choosing a folder of any space. */
export { default as ZvFolderDialog } from './ZvFolderDialog.vue';
