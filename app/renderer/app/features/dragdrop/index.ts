/**
 * Dropping local files on the window uploads them; dropping its own items on a folder moves them, and
 * outside of the window downloads them.
 */
export { tellDownload } from './dragOut';
export { vDragdrop } from './dragdrop';
