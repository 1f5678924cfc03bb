import { FileNode } from '@shared/model/fileNode';
import { defineModule } from '@core/defineModule';
import { flatView, Library, libraryOptions, librarySource, type ViewState } from '../recipe';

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
  ...libraryOptions,
  shown: ({ cateNode }) => cateNode,
  source: (_state, order) => librarySource({ libId: Library.music }, order),
});

/** The music of all folders. */
export const audioModule = defineModule({
  ...view,
  state: (): AudioState => ({
    ...view.state(),
    cateNode: new FileNode({ dir_key: '__audio__', dir_name: '__audio__' }),
  }),
});
