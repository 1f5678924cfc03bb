/** Dragging cloud items out of the main window to the file manager. */
export { ShellNotifier } from './shellNotifier';
