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
  /** The menu of the empty area, whose methods are actions of the view's module. */
  areaItems?: () => MenuEntry[];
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
    itemContextmenu: (position: Position, byKey = false): void => {
      // The selection may change below the open menu, as when a jump to a file arrives.
      const items = selected.value;
      if (items.length === 0) return;
      const additions = byKey ? additionsOf(options.areaItems?.()) : [];
      const own = options.menuItems(items).map((entry, place, { length }) => {
        return additions.length > 0 && place === length - 1 ? { ...entry, split: true } : entry;
      });
      zvContextmenu.show({
        items: [...own, ...additions],
        position,
        itemClick(method, entry) {
          if (additions.includes(entry)) {
            // As by the click beside the items that opens the other menu.
            for (const item of selected.value) item.setSelected(false);
            store.view(options.alias).dispatch(method as 'refresh');
            return;
          }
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

/**
 * "上传" and "新建" leave the toolbar to whatever is selected. The mouse finds them beside the items, where
 * no key leads.
 */
function additionsOf(areaItems: MenuEntry[] = []): MenuEntry[] {
  return areaItems.filter(({ method }) => method && method !== 'refresh');
}
