import { FileNode } from '@shared/model/fileNode';
import { createLibraryListing, createViewModule, Library, loadPage } from '../recipe';

export interface AudioState {
  /** Stands for all music of the drive; its children are the listed files. */
  cateNode: FileNode;
}

const listing = createLibraryListing({ alias: 'audio', libId: Library.music });

/** The music of all folders. */
export const audioModule = createViewModule<AudioState>({
  alias: 'audio',
  sortField: 1,
  headerItems: [
    { text: '名称', name: 'name', sortable: true, reverse: true, sortField: 2 },
    { text: '上次修改时间', name: 'time', sortable: true, reverse: false, sortField: 1 },
    { text: '大小', name: 'size', sortable: true, reverse: false, sortField: 4 },
  ],
  sortMenu: [
    { name: '文件名', value: 2, reverse: true },
    { name: '上次修改时间', value: 1, reverse: false },
    { name: '大小', value: 4, reverse: false },
  ],
  shown: ({ cateNode }) => cateNode,
  listing: () => listing,
  menuItems: () => [{ name: '上传文件', method: 'uploadFile' }],
  state: () => ({ cateNode: new FileNode({ dir_key: '__audio__', dir_name: '__audio__' }) }),
  actions: {
    loadFiles: ({ state }) => loadPage(listing, state.cateNode),
  },
});
