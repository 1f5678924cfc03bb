import { FileNode } from '@shared/model/fileNode';
import { defineModule } from '@core/defineModule';
import { flatView, Library, librarySource, type ViewState } from '../recipe';

declare module '@core/store' {
  interface ViewModules {
    audio: typeof audioModule;
  }
}

interface AudioState extends ViewState {
  /** Stands for all music of the drive; its children are the listed files. */
  cateNode: FileNode;
}

const view = flatView<AudioState>({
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
  source: (_state, order) => librarySource({ libId: Library.music }, order),
  menuItems: () => [{ name: '上传文件', method: 'uploadFile' }],
});

/** The music of all folders. */
export const audioModule = defineModule({
  ...view,
  state: (): AudioState => ({
    ...view.state(),
    cateNode: new FileNode({ dir_key: '__audio__', dir_name: '__audio__' }),
  }),
});
