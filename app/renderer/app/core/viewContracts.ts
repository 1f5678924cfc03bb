import type { DirItem, FileItem } from '@protocol';
import type { FileNode } from '@shared/model/fileNode';
import type { ModuleShape } from './storeTypes';

type Takes<Payload> = (first: never, payload: Payload) => void;
type Plain = () => void;

/** The folders down to an open one, and the file to be marked in it. */
export interface FileLocation {
  path: DirItem[];
  file?: string;
}

/** The mutations by which operations update whichever view called them. */
export interface ViewMutations {
  remove: Takes<FileNode[]>;
  createDir: Takes<{ dirInfo: DirItem; pdirKey: string }>;
}

/** The actions by which the frame and the operations reach whichever view is shown. */
export interface ViewActions {
  refresh: Plain;
  catchUp: Plain;
  loadMoreFiles: Plain;
  switchView: Takes<string>;
  switchSort: Takes<{ sortField?: number; reverse: boolean }>;
  openDirNode: Takes<FileNode>;
  locate: Takes<FileLocation>;
  insertFileNode: Takes<{ fileInfo: DirItem | FileItem; destDirKey: string }>;
  moveToDir: Takes<string>;
  relistSoon: Takes<string>;
  /** Marks these items as cut, and no others. */
  cut: Takes<FileNode[]>;
  clearCut: Plain;
  returnRoot: Plain;
  createFolder: Plain;
  showEmptyContextMenu: Takes<{ x: number; y: number }>;
}

type SearchActions = { onFocus: Plain; onBlur: Plain; onSearch: Takes<string> };

/**
 * What the layers below the views need of single views. A view's own entry in `ViewModules` takes
 * the place of the one here.
 */
export interface ExpectedViewModules {
  search: ModuleShape<{ keyword: string }, object, object, SearchActions>;
  teamFile: ModuleShape<
    object,
    { isInRoot: () => boolean; uploadEnable: () => boolean; createEnable: () => boolean },
    object,
    {
      resetSourcePayload: Plain;
      returnRoot: Plain;
      showImportBox: Plain;
      createFolder: Plain;
      handleOwnerRename: Plain;
    }
  >;
}
