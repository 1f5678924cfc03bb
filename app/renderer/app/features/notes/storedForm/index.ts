/** How the service stores the text of notes, and the ways from there to the editors and back. */
export { readablePart, storedMarkdown, typedMarkdown } from './markdownEntities';
export { findTitle, longerSummary, titleAndSummary, UNNAMED } from './noteHead';
export { replacePreviews } from './previews';
export { PICTURE_BLOCK, preprocessInputHtml } from './readRichText';
export { outputWriter } from './writeRichText';
