/**
 * Local files and folders for the windows, and the one way from a cloud name to a local one: `localName`.
 *
 * Whoever asks for a file on a server that is away stands still until that is back, and with a file open
 * there it can't even start a program. So files that people name are looked at by `callFor` of
 * `base/mounts.ts`, which has another program ask first, and none on a server is opened: `readFar` reads it.
 */
export { FileService } from './fileService';
