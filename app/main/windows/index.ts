/** The client's windows by page name, their controllers, and the mirror of the main window's store. */
export { installContextMenu } from './contextMenu';
export { ManagedWindow, WindowsService } from './windowsService';
export { RenderStore, type RenderStoreState } from './renderStore';
export { Skeleton } from './skeleton';
export { UiService } from './uiService';
