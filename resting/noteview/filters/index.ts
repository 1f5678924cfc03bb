export { cleanString } from './cleanString';
export { InstallToEditor as installCheckboxes } from './checkboxes';
export { InstallToEditor as installCleanUp } from './cleanUp';
export { HtmlToSafe } from './htmlToSafe';
export { HtmlToText } from './htmlToText';
