import type { ActionContext, ActionTree, GetterTree, Module, MutationTree } from 'vuex';
import { namespace } from '@shared/base/console';
import { emitter } from '@core/emitter';
import type { FileNode } from '@shared/model/fileNode';
import type { Listing } from '@core/listing';
import { report } from '@shared/base/report';
import type { UntypedState as RootState } from '@core/store';
import { zvContextmenu, type MenuEntry, type Position } from '@shared/ui';
import { type ListColumn, type SortEntry } from '@kit';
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

export interface ViewOptions<Own extends object> {
  /** The view's route, store namespace and the `mod` of its operations. */
  alias: string;
  headerItems: ListColumn[];
  sortMenu: SortEntry[];
  /** Until the user chooses one. */
  sortField: number;
  /** The folder or category that is shown, and what lists it. */
  shown(state: ViewState & Own): FileNode | undefined;
  listing(state: ViewState & Own): Listing;
  /** The menu of the empty area, behind "刷新" and "视图"; methods are actions of the module. */
  menuItems(state: ViewState & Own): MenuEntry[];
  /** What the view has beyond this, or does in another way. */
  state(): Own;
  getters?: GetterTree<ViewState & Own, RootState>;
  mutations?: MutationTree<ViewState & Own>;
  actions?: ActionTree<ViewState & Own, RootState>;
}

/**
 * The store module of a view that browses files: view mode and order, which survive a restart,
 * paging, refreshing, the menu of the empty area, and the members by which the frame, the
 * operations and the uploads reach it.
 */
export function createViewModule<Own extends object>(
  options: ViewOptions<Own>,
): Module<ViewState & Own, RootState> {
  type State = ViewState & Own;
  const { alias, shown, listing } = options;
  const settings = viewSettings(alias, options.sortField);
  const logger = namespace(alias);

  const getters: GetterTree<State, RootState> = {
    activated: (state, _getters, { nav, control }) =>
      nav.curModAlias === state.modAlias && !control.searching,
    listHeader: ({ headerItems, loadParams }) => ({
      items: headerItems,
      sortField: loadParams.sortField,
    }),
    curSortItem: ({ headerItems, loadParams }) =>
      headerItems.find(({ sortField }) => sortField === loadParams.sortField),
    sortReverse: ({ loadParams }, { curSortItem }) =>
      sortReverseFor(loadParams.sortField, Boolean(curSortItem?.reverse)),
    /** There is nothing to show because it could not be listed. */
    hasFailed: (state) => listing(state).hasFailed && shown(state)?.getKidCount() === 0,
    menuItems: (state) => [
      { name: '刷新', method: 'refresh' },
      { name: '视图', secItems: viewModeEntries(state.viewMode) },
      ...options.menuItems(state),
    ],
  };

  const mutations: MutationTree<State> = {
    remove(_state, nodes: FileNode[]) {
      for (const [folder, children] of byParent(nodes)) folder.removeNodes(children);
    },
    setViewMode(state, mode: string) {
      state.viewMode = mode;
    },
    setSort(state, { sortField, reverse }: { sortField: number; reverse: boolean }) {
      state.loadParams.sortField = sortField;
      const column = state.headerItems.find((item) => item.sortField === sortField);
      const entry = state.sortMenu.find((item) => item.value === sortField);
      if (column) column.reverse = reverse;
      if (entry) entry.reverse = reverse;
    },
  };

  const actions: ActionTree<State, RootState> = {
    loadMoreFiles: ({ state }) => listing(state).loadMore(),
    async refresh({ state }) {
      const folder = shown(state);
      report.hot('ctxmenu_refresh');
      if (folder) await listing(state).load(folder);
    },
    switchView({ commit }, mode: string) {
      logger.log('view mode', mode);
      commit('setViewMode', mode);
      settings.keepViewMode(mode);
    },
    async switchSort({ state, commit }, choice: { sortField: number; reverse: boolean }) {
      logger.log('sort by', choice.sortField, choice.reverse ? 'ascending' : 'descending');
      commit('setSort', choice);
      settings.keepSortField(choice.sortField);
      const folder = shown(state);
      if (folder) await listing(state).reload(folder);
    },
    showEmptyContextMenu: showEmptyMenu,
    async listShow({ dispatch }) {
      await dispatch('switchView', 'list');
      report.hot('ctxmenu_switch_list');
    },
    async thumbShow({ dispatch }) {
      await dispatch('switchView', 'thumb');
      report.hot('ctxmenu_switch_thumb');
    },
    uploadFile() {
      emitter.emit('upload:uploadfile');
      report.hot('ctxmenu_uploadfile');
    },
    uploadFolder() {
      emitter.emit('upload:uploadfolder');
      report.hot('ctxmenu_uploadfolder');
    },
  };

  return {
    namespaced: true,
    state: () => ({
      modAlias: alias,
      loadParams: { count: 100, sortField: settings.sortField },
      headerItems: options.headerItems.map((column) => ({ ...column })),
      sortMenu: options.sortMenu.map((entry) => ({ ...entry })),
      viewMode: settings.viewMode,
      ...options.state(),
    }),
    getters: { ...getters, ...options.getters },
    mutations: { ...mutations, ...options.mutations },
    actions: { ...actions, ...options.actions },
  };
}

/** The menu of the empty area; not before the user is loaded. */
export function showEmptyMenu<State>(
  { getters, rootGetters, dispatch }: ActionContext<State, RootState>,
  position: Position,
): void {
  if (!rootGetters['userInfo/loaded']) return;
  zvContextmenu.show({
    items: getters.menuItems,
    position,
    itemClick: (method) => void dispatch(method),
  });
}

function viewModeEntries(viewMode: string): MenuEntry[] {
  const isList = viewMode === 'list';
  return [
    { name: '列表', icon: 'sel', selected: isList, method: 'listShow' },
    { name: '缩略图', icon: 'sel', selected: !isList, method: 'thumbShow' },
  ];
}

function byParent(nodes: readonly FileNode[]): Map<FileNode, FileNode[]> {
  const folders = new Map<FileNode, FileNode[]>();
  for (const node of nodes) {
    const folder = node.getParent();
    if (!folder) continue;
    const children = folders.get(folder);
    if (children) children.push(node);
    else folders.set(folder, [node]);
  }
  return folders;
}
