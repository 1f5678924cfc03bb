import { FileNode } from '@shared/model/fileNode';
import { defineModule } from '@core/defineModule';
import { flatView } from './flatView';
import { libraryOptions } from './libraryOptions';
import { librarySource } from './librarySource';
import type { ViewState } from './viewParts';

interface LibraryState extends ViewState {
  /** Stands for the library; its children are the listed files. */
  cateNode: FileNode;
}

/** The store module of a view that shows a whole library as one list. */
export function libraryView(alias: string, libId: number) {
  const view = flatView<LibraryState>({
    alias,
    ...libraryOptions,
    shown: ({ cateNode }) => cateNode,
    source: (_state, order) => librarySource({ libId }, order),
  });
  const name = `__${alias}__`;
  return defineModule({
    ...view,
    state: (): LibraryState => ({
      ...view.state(),
      cateNode: new FileNode({ dir_key: name, dir_name: name }),
    }),
  });
}
