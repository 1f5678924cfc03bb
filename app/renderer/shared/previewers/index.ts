/**
 * What the previewers of the main window and the preview window are both made of. `operations/preview`
 * chooses between them, the player and the system's browser. Keys go to the last `aria-modal` element of the
 * page only.
 *
 * `FileRecord.canPreview` says which files have a preview, and its questions choose the previewer, in
 * `features/preview` and in the window `common/preview`. A document's is a page of the service, whose content
 * `service/viewer/markup` writes.
 */
export { archivePageAddress } from './archivePageAddress';
export { default as DocumentFrame } from './DocumentFrame.vue';
export { fullscreen } from './fullscreen';
export { SLOW_LOADING, useLoadMessage } from './loadMessage';
export { default as PictureViewer } from './PictureViewer.vue';
export { default as PreviewerFrame } from './PreviewerFrame.vue';
export { usePreviewerKeys } from './previewerKeys';
export { thumbnailChoices, type ViewChoice } from './viewChoice';
export { thumbnailSlots, type ViewerManner } from './viewerManner';
export { watermark } from './watermark';
