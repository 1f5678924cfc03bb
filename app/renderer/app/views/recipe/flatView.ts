import type { FileNode } from '@shared/model/fileNode';
import { showsItems } from '@core/changes';
import { Listing, type ListingSource } from '@core/listing';
import { isShown } from '@core/place';
import { store } from '@core/store';
import { noteOrder, orderOf, viewParts } from './viewParts';
import type { Context, Order, SortChoice, ViewOptions, ViewState } from './viewParts';

export interface FlatViewOptions<State> extends ViewOptions<State> {
  /** The node that stands for the shown category. */
  shown(state: State): FileNode;
  /** How that category is listed; asked once for each, while it is the shown one. */
  source(state: State, order: () => Order): ListingSource<FileNode, FileNode>;
  /** Whatever else names files is dropped, too. */
  forgotten?(): void;
}

/**
 * The parts of a store module for a view without folders. It has one category or several; each
 * keeps what it has listed while another is shown.
 */
export function flatView<Own extends object>(options: FlatViewOptions<ViewState & Own>) {
  type State = ViewState & Own;
  const listings = new Map<FileNode, Listing<FileNode, FileNode>>();
  let lastShown: FileNode | undefined;

  showsItems(options.alias, {
    forget() {
      for (const category of [...listings.keys()]) {
        if (category !== lastShown || !isShown(options.alias)) forget(category);
      }
      options.forgotten?.();
    },
    rename(item) {
      for (const category of listings.keys()) {
        category.getKid(item.getId())?.setName(item.getName());
      }
    },
  });

  function listing(state: State): Listing<FileNode, FileNode> {
    const category = (lastShown = options.shown(state));
    const known = listings.get(category);
    if (known) return known;
    const source = options.source(state, () => orderOf(state, options));
    const created = new Listing<FileNode, FileNode>({
      ...source,
      request(category, place) {
        noteOrder(state, category);
        return source.request(category, place);
      },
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
      async loadFiles(context: Context<State>): Promise<void> {
        await parts.actions.catchUp(context);
      },
      switchSort(context: Context<State>, choice: SortChoice): Promise<void> {
        for (const category of [...listings.keys()]) forget(category);
        return parts.actions.switchSort(context, choice);
      },
    },
  };
}
