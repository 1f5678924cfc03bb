/** The file clipboard on Linux. `app/native/api/clipboard` describes it. */
export { FileClipboard } from './fileClipboard';
