import { computed, ref, shallowRef, watch, type Ref } from 'vue';
import { report } from '@shared/base/report';
import type { ListItem } from '@shared/model/listItem';
import { zvContextmenu, type MenuEntry, type Position } from '@shared/ui';
import { useWindowStore } from '@core/store';
import type { ViewAlias } from './moduleParts';

export interface SelectionMenusOptions<Item extends ListItem, Entry extends MenuEntry> {
  alias: ViewAlias;
  selected: Readonly<Ref<Item[]>>;
  menuItems: (selected: Item[]) => Entry[];
  toolbarItems: (selected: Item[]) => Entry[];
  /** The user has chosen an entry of either for these. Until this settles, the same for the same does nothing. */
  run: (entry: Entry, items: Item[]) => unknown;
}

/** The menu and the toolbar of a view's selected items. */
export function useSelectionMenus<Item extends ListItem, Entry extends MenuEntry>(
  options: SelectionMenusOptions<Item, Entry>,
) {
  const { selected } = options;
  const store = useWindowStore();
  const activated = computed(() => Boolean(store.getters[`${options.alias}/activated`]));
  const isToolbarHidden = ref(true);
  const toolbarItems = shallowRef<MenuEntry[]>([]);

  const underWay = new Map<string | undefined, Item[]>();
  async function run(entry: Entry, items = selected.value): Promise<void> {
    const { method } = entry;
    if (underWay.get(method) === items) return;
    underWay.set(method, items);
    try {
      await options.run(entry, items);
    } finally {
      if (underWay.get(method) === items) underWay.delete(method);
    }
  }

  function showSelection(isSelecting: boolean): void {
    isToolbarHidden.value = !isSelecting;
    store.commit('control/triggerSelectionMode', isSelecting);
  }
  watch(selected, (items) => {
    if (!activated.value) return;
    // Worked out once for each selection: watching thousands of items for it would take long.
    if (items.length > 0) toolbarItems.value = options.toolbarItems(items);
    showSelection(items.length > 0);
  });
  watch(activated, () => showSelection(false));

  return {
    /** The view is the shown one and no search covers it. */
    activated,
    toolbarItems,
    isToolbarHidden,
    itemContextmenu: (position: Position): void => {
      // The selection may change below the open menu, as when a jump to a file arrives.
      const items = selected.value;
      if (items.length === 0) return;
      zvContextmenu.show({
        items: options.menuItems(items),
        position,
        itemClick(method, entry) {
          void run(entry as Entry, items);
          report.hot(`ctxmenu_${method}`);
        },
      });
    },
    toolbarClick: (method: string, entry: MenuEntry): void => {
      void run(entry as Entry);
      report.hot(`toolbar_${method}`);
    },
  };
}
