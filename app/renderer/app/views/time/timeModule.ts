/*
 * Puts together the store module for the pictures library, sorted by the time taken, from the
 * shared flat view and library source. The view shows the root node kept in the state.
 */
import { Library } from '@base/fileKinds';
import { SortField } from '@bridge';
import { namespace } from '@shared/base/console';
import { defineModule } from '@core/defineModule';
import { flatView, libraryOptions, librarySource, type ViewState } from '../recipe';
import { TimelineRootNode } from './timelineNodes';

/**
 * Tells the store's types of the module; registering it happens elsewhere.
 */
declare module '@core/store' {
  interface ViewModules {
    time: typeof timeModule;
  }
}

interface TimeState extends ViewState {
  rootNode: TimelineRootNode;
}

const logger = namespace('time');

const view = flatView<TimeState>({
  alias: 'time',
  ...libraryOptions,
  sortField: SortField.timeTaken,
  hasViewModes: false,
  shown: ({ rootNode }) => rootNode,
  source: (_state, order) => ({
    ...librarySource({ libId: Library.pictures }, order),
    // Stands behind the spread, so it wins over a handler of the same name from there.
    failed: ({ ret, msg }) => logger.error(`load fail ret: ${ret} msg: ${msg}`),
  }),
});

/** The pictures of all folders, by the day on which they were taken. */
export const timeModule = defineModule({
  ...view,
  // Each call makes its own root node.
  state: (): TimeState => ({ ...view.state(), rootNode: new TimelineRootNode() }),
  actions: {
    ...view.actions,
    loadMorePhotos: view.actions.loadMoreFiles,
  },
});
