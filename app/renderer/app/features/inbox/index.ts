/** Folders that collect files from anyone. The dialog's picker is large: load this on first use. */
export { default as ZvInboxDialog } from './ZvInboxDialog.vue';
export { default as ZvInboxWelcome } from './ZvInboxWelcome.vue';
