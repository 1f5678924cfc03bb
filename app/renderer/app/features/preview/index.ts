/** The previewers that lie over the main window. */
export { tellPreviewFailure } from './previewAddress';
export type { PreviewHandle } from './previewHandle';
export type { PictureSource, PreviewOptions } from './previewOptions';
export { previewService } from './previewService';
export { reportPreview } from './previewStatistic';
