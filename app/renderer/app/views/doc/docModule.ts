/*
 * Lists the documents of the whole library by category, on top of the shared flat view. Every
 * category has a node of its own that holds its documents; groupType chooses what the source asks
 * for, and curCateNode is the node being shown. The two have to change together.
 */
import { Library } from '@base/fileKinds';
import { FileNode } from '@shared/model/fileNode';
import { defineModule } from '@core/defineModule';
import { flatView, libraryOptions, librarySource, type ViewState } from '../recipe';
import { byCategory, type CategoryKey } from './categories';

declare module '@core/store' {
  interface ViewModules {
    doc: typeof docModule;
  }
}

interface DocState extends ViewState {
  /** Each stands for a category; its children are the listed documents. */
  cateNodes: Record<CategoryKey, FileNode>;
  curCateNode: FileNode;
  groupType: CategoryKey;
}

const groupTypeMap = byCategory(({ groupId }) => ({ groupId }));

const view = flatView<DocState>({
  alias: 'doc',
  ...libraryOptions,
  shown: ({ curCateNode }) => curCateNode,
  source: ({ groupType }, order) =>
    librarySource({ libId: Library.documents, suffixList: groupTypeMap[groupType] }, order),
});

/** The documents of all folders, by their kind. */
export const docModule = defineModule({
  ...view,
  state(): DocState {
    // These nodes stand for no real folder, so their keys are made up from the category, such as
    // __pdf__.
    const cateNodes = byCategory(
      ({ key }) => new FileNode({ dir_key: `__${key}__`, dir_name: key }),
    );
    return { ...view.state(), cateNodes, curCateNode: cateNodes.all, groupType: 'all' };
  },
  actions: {
    ...view.actions,
    // Both fields are set before loading, because the source reads one and the view shows the
    // other.
    switchGroup({ state }, key: CategoryKey): Promise<void> {
      state.groupType = key;
      state.curCateNode = state.cateNodes[key];
      return view.actions.loadFiles({ state });
    },
  },
});
