import { FileNode } from '@shared/model/fileNode';
import { defineModule } from '@core/defineModule';
import { flatView, Library, libraryOptions, librarySource, type ViewState } from '../recipe';

declare module '@core/store' {
  interface ViewModules {
    video: typeof videoModule;
  }
}

interface VideoState extends ViewState {
  /** Stands for all videos of the drive; its children are the listed files. */
  cateNode: FileNode;
}

const view = flatView<VideoState>({
  alias: 'video',
  ...libraryOptions,
  shown: ({ cateNode }) => cateNode,
  source: (_state, order) => librarySource({ libId: Library.videos }, order),
});

/** The videos of all folders. */
export const videoModule = defineModule({
  ...view,
  state: (): VideoState => ({
    ...view.state(),
    cateNode: new FileNode({ dir_key: '__video__', dir_name: '__video__' }),
  }),
});
