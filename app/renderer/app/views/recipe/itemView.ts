import { computed, provide, watch, type ComputedRef, type Ref } from 'vue';
import type { FileNode } from '@shared/model/fileNode';
import { here } from '@core/place';
import { useWindowStore, type RootState } from '@core/store';
import type { Operations } from '@core/windowEvents';
import { zvContextmenu, type MenuEntry, type Position } from '@shared/ui';
import { leaveFolder } from './leaveFolder';
import type { ViewEntry } from './menuEntries';
import { useSelectionMenus } from './selectionMenus';
import { sendOperation, type Operator } from './sendOperation';
import type { ViewState } from './viewParts';

/** The views whose store modules have this state. */
export type AliasOf<State> = {
  [Alias in keyof RootState]-?: NonNullable<RootState[Alias]> extends State ? Alias : never;
}[keyof RootState];

export interface ItemViewOptions {
  /** The alias of the view, whose store module is a `flatView` or a `folderView`. */
  alias: AliasOf<ViewState>;
  /** The folder or category whose children are shown. */
  folder: () => FileNode | undefined;
  /** The menu of the selected items, and the toolbar for them. */
  menuItems: (selected: FileNode[]) => ViewEntry[];
  toolbarItems: (selected: FileNode[]) => ViewEntry[];
  /** Whose operations it sends; those of the drive when missing. */
  operator?: Operator;
  /** Opens an item; previews it when missing. The item is already the only selected one. */
  open?: (node: FileNode) => void;
}

/** What the page of a browsing view works with; `ItemViewPage` shows it. */
export interface ItemView {
  alias: AliasOf<ViewState>;
  state: ComputedRef<ViewState>;
  /** The view is the shown one and no search covers it. */
  activated: ComputedRef<boolean>;
  folder: ComputedRef<FileNode | undefined>;
  nodeList: ComputedRef<FileNode[]>;
  selectedList: ComputedRef<FileNode[]>;
  toolbarItems: Readonly<Ref<MenuEntry[]>>;
  isToolbarHidden: Readonly<Ref<boolean>>;
  itemClick: (node: FileNode) => void;
  /** By key, where the item's menu offers it. */
  itemRename: (node: FileNode) => void;
  itemContextmenu: (position: Position) => void;
  toolbarClick: (method: string, entry: MenuEntry) => void;
  /** Sends an operation for the nodes, or for the selected ones. */
  doOperatorAction(action: keyof Operations | ViewEntry, nodes?: FileNode[]): void;
  clearSelected: () => void;
}

/** Selection, menus, toolbar and operations of a browsing view. */
export function useItemView(options: ItemViewOptions): ItemView {
  const { alias } = options;
  const store = useWindowStore();
  const folder = computed(options.folder);
  const nodeList = computed(() => folder.value?.getKidNodes() ?? []);
  const selectedList = computed(() => folder.value?.getSelectedKids() ?? []);
  const menus = useSelectionMenus({
    alias,
    selected: selectedList,
    menuItems: options.menuItems,
    toolbarItems: options.toolbarItems,
    run: doOperatorAction,
  });

  // Rows and tiles drag the whole selection.
  provide('selectedNode', () => selectedList.value);

  watch(folder, (_shown, left) => left && leaveFolder(left));

  function clearSelected(): void {
    for (const node of selectedList.value) node.setSelected(false);
  }

  function doOperatorAction(
    action: keyof Operations | ViewEntry,
    nodes = selectedList.value,
  ): void {
    if (typeof action !== 'string' && 'run' in action) return action.run(nodes);
    const { method, payload } = typeof action === 'string' ? { method: action } : action;
    if (method) sendOperation(method, nodes, { ...here(), payload }, options.operator);
  }

  return {
    alias,
    state: computed(() => store.state[alias]!),
    folder,
    nodeList,
    selectedList,
    ...menus,
    clearSelected,
    doOperatorAction,
    itemRename(node) {
      const isOffered = options.menuItems([node]).some(({ method }) => method === 'rename');
      if (isOffered) doOperatorAction('rename', [node]);
    },
    itemClick(node) {
      clearSelected();
      zvContextmenu.hide();
      if (!node.isDir()) node.setSelected(true);
      if (options.open) options.open(node);
      else doOperatorAction('preview', [node]);
    },
  };
}
