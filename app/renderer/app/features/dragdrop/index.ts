/** Dropping local files on the window uploads them; dropping its own items on a folder moves them. */
export { vDragdrop } from './dragdrop';
