/** The file clipboard on Linux. `app/native/sdk/clipboard` describes it. */
export { FileClipboard } from './fileClipboard';
