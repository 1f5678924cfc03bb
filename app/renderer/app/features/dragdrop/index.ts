/**
 * Dropping local files on the window uploads them; dropping its own items on a folder moves them, and
 * outside of the window downloads them. Of a drag whose list is longer than 256 KiB the browser tells no
 * file: `clipboard.draggedFiles` reads it from the window system, during the drag.
 */
export { tellDownload } from './dragOut';
export { vDragdrop } from './dragdrop';
