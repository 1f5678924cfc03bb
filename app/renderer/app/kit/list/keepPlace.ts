import { watch, type Ref } from 'vue';
import type { RowLayout } from './rowLayout';
import type { VisibleRows } from './visibleRows';

/**
 * What comes or goes above the visible part moves nothing that the user looks at, least of all the item
 * whose name is being typed.
 */
export function keepPlace<Item>(
  scrollBox: Readonly<Ref<HTMLElement | null>>,
  options: {
    nodes: () => Item[];
    layout: RowLayout;
    rowHeight: () => number;
    visible: Pick<VisibleRows, 'firstRow' | 'scrollTop' | 'scrollTo'>;
    edited: () => Item | undefined;
    /** The item where the keyboard is. After the editing it stays there, or with what takes a placeholder's place. */
    current: () => Item | undefined;
  },
): void {
  const { nodes, layout, rowHeight, visible, edited, current } = options;
  const { firstRow } = visible;
  /** The item that stays in the first row while columns come and go. */
  let place = 0;
  let row = 0;
  /** Not at the top: what is new shall be seen there. */
  let isHeld = false;
  /**
   * The item whose name is being typed, or was the last thing typed. It stays before the user's eyes also where
   * its new name leads it, which shows step by step while the list isn't whole.
   */
  let named: { item: Item; row: number } | undefined;
  let scrollTop = 0;

  /** Others come and go around one that keeps its place among them. */
  function hasMoved(item: Item, before: readonly Item[], items: readonly Item[]): boolean {
    const ahead = (list: readonly Item[]) => list[list.indexOf(item) - 1];
    return items.includes(item) && ahead(items) !== ahead(before);
  }

  function namedInView(items: readonly Item[], item: Item | undefined): typeof named {
    const rowsInView = (scrollBox.value?.clientHeight ?? 0) / rowHeight();
    const itemRow = item ? layout.rowOf(items.indexOf(item)) : -1;
    const isInView = itemRow >= firstRow.value && itemRow < firstRow.value + rowsInView;
    return item && isInView ? { item, row: itemRow } : undefined;
  }

  // Before the rows change: near the end of a list that gets shorter the browser scrolls, too.
  watch([nodes, layout.rowCount, rowHeight], () => (scrollTop = visible.scrollTop()));
  watch(
    [nodes, layout.rowCount, rowHeight, firstRow, edited, current],
    ([items, rowCount, height], [itemsBefore, rowCountBefore, heightBefore]) => {
      const areOthers = items !== itemsBefore;
      const moved = areOthers || rowCount !== rowCountBefore || height !== heightBefore;
      const follow = (rows: number) => {
        const top = Math.max(0, (scrollTop / heightBefore + rows) * height);
        if (top !== scrollTop) visible.scrollTo(top);
      };
      const isLed =
        moved && named && (edited() === named.item || hasMoved(named.item, itemsBefore, items));
      const namedPlace = isLed ? items.indexOf(named!.item) : -1;
      const followsFirst = moved && isHeld && namedPlace < 0;
      if (followsFirst) {
        if (areOthers) place = placeNow(itemsBefore, place, items);
        follow(layout.rowOf(place) - row);
      } else {
        if (namedPlace >= 0) follow(layout.rowOf(namedPlace) - named!.row);
        if (areOthers || layout.rowOf(place) !== firstRow.value) {
          place = layout.startOf(firstRow.value);
        }
      }
      row = layout.rowOf(place);
      isHeld = followsFirst || firstRow.value > 0;
      const isNamed = named && (named.item === current() || !items.includes(named.item));
      named = namedInView(items, edited() ?? (isNamed ? current() : undefined));
    },
    { flush: 'post' },
  );
}

/**
 * Where the item stands now that was at `first`. Once it has gone, what came behind it stands there. What moved alone,
 * as after a rename, leads nowhere.
 */
function placeNow<Item>(before: readonly Item[], first: number, items: readonly Item[]): number {
  // Mostly there is only more behind it, and the list may be very long.
  if (items[first] === before[first] && items[first - 1] === before[first - 1]) return first;
  const places = new Map(items.map((item, place) => [item, place]));
  const ahead = before.slice(0, first).findLast((item) => places.has(item));
  const start = ahead === undefined ? 0 : places.get(ahead)! + 1;
  let expected = start;
  let passed = 0;
  for (const item of before.slice(first)) {
    const place = places.get(item);
    if (place === undefined) continue;
    if (place === expected) return Math.max(0, place - passed);
    expected = place + 1;
    passed += 1;
  }
  return start;
}
