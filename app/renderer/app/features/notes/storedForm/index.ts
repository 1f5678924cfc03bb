/** How the service stores the text of notes, and the ways from there to the editors and back. */
export { BEGINNING, readablePart, storedMarkdown, typedMarkdown } from './markdownEntities';
export { findTitle, longerSummary, plainText, titleAndSummary, UNNAMED } from './noteHead';
export { replacePreviews } from './previews';
export { PICTURE_BLOCK, preprocessInputHtml } from './readRichText';
export { outputWriter } from './writeRichText';
