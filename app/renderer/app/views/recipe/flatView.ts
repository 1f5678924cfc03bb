import type { FileNode } from '@shared/model/fileNode';
import { emitter } from '@core/emitter';
import { Listing, type ListingSource } from '@core/listing';
import { store } from '@core/store';
import { orderOf, viewParts } from './viewParts';
import type { Context, Order, SortChoice, ViewOptions, ViewState } from './viewParts';

export interface FlatViewOptions<State> extends ViewOptions<State> {
  /** The node that stands for the shown category. */
  shown(state: State): FileNode;
  /** How that category is listed; asked once for each, while it is the shown one. */
  source(state: State, order: () => Order): ListingSource<FileNode, FileNode>;
}

/**
 * The parts of a store module for a view without folders. It has one category or several; each
 * keeps what it has listed while another is shown, until this window changes files elsewhere.
 */
export function flatView<Own extends object>(options: FlatViewOptions<ViewState & Own>) {
  type State = ViewState & Own;
  const listings = new Map<FileNode, Listing<FileNode, FileNode>>();
  const outdated = new Set<FileNode>();
  let lastShown: FileNode | undefined;

  emitter.on('files:changed', (shownIn) => {
    for (const category of listings.keys()) {
      if (shownIn !== options.alias || category !== lastShown) outdated.add(category);
    }
  });

  emitter.on('files:hidden', (_items, shownIn) => {
    for (const category of [...listings.keys()]) {
      if (shownIn !== options.alias || category !== lastShown) forget(category);
    }
  });

  function listing(state: State): Listing<FileNode, FileNode> {
    const category = options.shown(state);
    const known = listings.get(category);
    if (known) return known;
    const source = options.source(state, () => orderOf(state, options));
    const created = new Listing<FileNode, FileNode>({
      ...source,
      // Nobody asked for a category that has been left.
      failed: (error) => options.shown(state) === category && source.failed(error),
    });
    listings.set(category, created);
    return created;
  }

  /** The category is listed from its start when it is shown next. */
  function forget(category: FileNode): void {
    listings.get(category)?.stop();
    listings.delete(category);
    outdated.delete(category);
    category.removeAll();
  }

  const parts = viewParts(options, {
    shown: (state) => options.shown(state),
    listing,
    topFolder: () => store.state.userInfo.main_dir_key,
  });
  return {
    ...parts,
    forget,
    mutations: {
      /** A file may stand in several categories; it leaves them all. */
      remove(state: State, nodes: FileNode[]): void {
        for (const category of new Set([options.shown(state), ...listings.keys()])) {
          category.removeNodes(nodes);
        }
      },
    },
    actions: {
      ...parts.actions,
      /** Lists the shown category, unless it is there and up to date. */
      async loadFiles({ state }: Context<State>): Promise<void> {
        const category = (lastShown = options.shown(state));
        const isNew = category.getKidCount() === 0 && !category.isLoadDone();
        const isOutdated = outdated.delete(category);
        if (isOutdated || (isNew && !listing(state).loading)) await listing(state).load(category);
        else await parts.actions.catchUp({ state });
      },
      refresh(context: Context<State>): Promise<void> {
        outdated.delete(options.shown(context.state));
        return parts.actions.refresh(context);
      },
      switchSort(context: Context<State>, choice: SortChoice): Promise<void> {
        for (const category of [...listings.keys()]) forget(category);
        return parts.actions.switchSort(context, choice);
      },
    },
  };
}
