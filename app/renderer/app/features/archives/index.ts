/** The previewers of archives in the main window. */
export { default as ZvPreviewCompress } from './ZvPreviewCompress.vue';
export { default as ZvPreviewCompressPage } from './ZvPreviewCompressPage.vue';
