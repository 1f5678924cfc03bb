import type { LoadParams, SdkError } from '@bridge';
import { namespace } from '@shared/base/console';
import { report } from '@shared/base/report';
import type { FileNode } from '@shared/model/fileNode';
import type { MenuEntry, Position } from '@shared/ui';
import { catchUp, type Listing } from '@core/listing';
import type { ListColumn, ListHeader, SortEntry } from '@kit';
import { loadMoreOf } from './loadMoreOf';
import { activatedAs, showAreaMenu, uploadActions } from './moduleParts';
import { sortReverseFor } from './sortDirection';
import { viewSettings } from './viewSettings';

/** The state that every browsing view has. */
export interface ViewState {
  modAlias: string;
  /** `count`: entries in one page. */
  loadParams: { count: number; sortField: number };
  /** The list's columns and the thumbnails' sort menu; `reverse` true means ascending. */
  headerItems: ListColumn[];
  sortMenu: SortEntry[];
  viewMode: string;
}

export interface ViewOptions<State> {
  /** The view's route, store namespace and the `mod` of its operations. */
  alias: string;
  headerItems: ListColumn[];
  sortMenu: SortEntry[];
  /** Until the user chooses one. */
  sortField: number;
  /** False for a view that is neither a list nor thumbnails. */
  hasViewModes?: boolean;
  /** The flag of its requests for an order; `sortReverseFor` when missing. */
  sortReverse?(sortField: number, ascending: boolean): boolean;
  /** The menu of the empty area, behind "刷新" and "视图"; methods are actions of the module. */
  menuItems(state: State): MenuEntry[];
}

/** The folder or category that is shown, and what lists it. */
interface Contents<State> {
  shown(state: State): FileNode | undefined;
  listing(state: State): Listing<FileNode, FileNode>;
  /** The key of the top folder of the space that it belongs to. */
  topFolder(state: State): string | null | undefined;
}

/** The order and page size that the view's next request is to carry. */
export type Order = Omit<LoadParams, 'start'>;

export type Context<State> = { state: State };

/**
 * What flat views and those with folders share, as parts for `defineModule`: view mode and order,
 * which survive a restart, paging, refreshing, and the menu of the empty area.
 */
export function viewParts<State extends ViewState>(
  options: ViewOptions<State>,
  contents: Contents<State>,
) {
  const { alias } = options;
  const settings = viewSettings(alias, options.sortField);
  const logger = namespace(alias);
  const hasViewModes = options.hasViewModes ?? true;

  const menuItems = (state: State): MenuEntry[] => [
    { name: '刷新', method: 'refresh' },
    ...(hasViewModes ? [{ name: '视图', secItems: viewModeEntries(state.viewMode) }] : []),
    ...options.menuItems(state),
  ];

  function switchView({ state }: Context<State>, mode: string): void {
    logger.log('view mode', mode);
    state.viewMode = mode;
    settings.keepViewMode(mode);
  }

  return {
    state: (): ViewState => ({
      modAlias: alias,
      loadParams: { count: 100, sortField: settings.sortField },
      headerItems: options.headerItems.map((column) => ({ ...column })),
      sortMenu: options.sortMenu.map((entry) => ({ ...entry })),
      viewMode: settings.viewMode,
    }),

    getters: {
      activated: activatedAs(alias),
      listHeader: ({ headerItems, loadParams }: State): ListHeader => ({
        items: headerItems,
        sortField: loadParams.sortField,
      }),
      curSortItem,
      sortReverse: (state: State): boolean => orderOf(state, options).sortReverse,
      /** Why the first page or the next one could not be listed. */
      failure: (state: State): SdkError | undefined => contents.listing(state).failure,
      menuItems,
    },

    actions: {
      loadMoreFiles: ({ state }: Context<State>) => contents.listing(state).loadMore(),
      loadMoreOf: ({ state }: Context<State>, folder: FileNode) =>
        loadMoreOf(contents.listing(state), folder),
      loadAll: ({ state }: Context<State>) => contents.listing(state).loadAll(),
      retryLoad: ({ state }: Context<State>) => contents.listing(state).retry(),
      /** Lists it anew if something in its space has changed elsewhere. */
      catchUp: ({ state }: Context<State>): Promise<boolean> =>
        catchUp(contents.listing(state), contents.shown(state), contents.topFolder(state)),
      async refresh({ state }: Context<State>): Promise<void> {
        const folder = contents.shown(state);
        report.hot('ctxmenu_refresh');
        if (folder) await contents.listing(state).load(folder);
      },
      switchView,
      async switchSort({ state }: Context<State>, choice: SortChoice): Promise<void> {
        logger.log('sort by', choice.sortField, choice.reverse ? 'ascending' : 'descending');
        setSort(state, choice);
        settings.keepSortField(state.loadParams.sortField);
        const folder = contents.shown(state);
        if (folder) await contents.listing(state).reload(folder);
      },
      showEmptyContextMenu({ state }: Context<State>, position: Position): void {
        showAreaMenu(alias, menuItems(state), position);
      },
      listShow(context: Context<State>): void {
        switchView(context, 'list');
        report.hot('ctxmenu_switch_list');
      },
      thumbShow(context: Context<State>): void {
        switchView(context, 'thumb');
        report.hot('ctxmenu_switch_thumb');
      },
      ...uploadActions,
    },
  };
}

export interface SortChoice {
  sortField?: number;
  reverse: boolean;
}

export function orderOf(state: ViewState, options: Pick<ViewOptions<never>, 'sortReverse'>): Order {
  const { sortField } = state.loadParams;
  const ascending = Boolean(curSortItem(state)?.reverse);
  const sortReverse =
    options.sortReverse?.(sortField, ascending) ?? sortReverseFor(sortField, ascending);
  return { ...state.loadParams, sortReverse };
}

/** What is listed for the view is in the order that the user has chosen there. */
export function noteOrder(state: ViewState, folder: FileNode): void {
  const column = curSortItem(state);
  if (column) folder.setSortInfo({ field: column.name, order: column.reverse ? 'asc' : 'desc' });
}

function curSortItem({ headerItems, loadParams }: ViewState): ListColumn | undefined {
  return headerItems.find(({ sortField }) => sortField === loadParams.sortField);
}

function setSort(state: ViewState, { sortField, reverse }: SortChoice): void {
  state.loadParams.sortField = sortField ?? state.loadParams.sortField;
  const column = curSortItem(state);
  const entry = state.sortMenu.find(({ value }) => value === state.loadParams.sortField);
  if (column) column.reverse = reverse;
  if (entry) entry.reverse = reverse;
}

function viewModeEntries(viewMode: string): MenuEntry[] {
  const isList = viewMode === 'list';
  return [
    { name: '列表', selected: isList, method: 'listShow' },
    { name: '缩略图', selected: !isList, method: 'thumbShow' },
  ];
}
