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
  },
): void {
  const { nodes, layout, rowHeight, visible, edited } = options;
  const { firstRow } = visible;
  const anchorsFrom = (items: readonly Item[], start: number, count: number): Anchor<Item>[] =>
    items.slice(start, start + count).map((item, offset) => ({
      item,
      next: items[start + offset + 1],
      row: layout.rowOf(start + offset),
    }));
  function editedAnchor(items: readonly Item[]): Anchor<Item>[] {
    const item = edited();
    const anchors = item ? anchorsFrom(items, items.indexOf(item), 1) : [];
    const rowsInView = (scrollBox.value?.clientHeight ?? 0) / rowHeight();
    return anchors.filter(({ row }) => row >= firstRow.value && row < firstRow.value + rowsInView);
  }
  /** From the first visible item on. At the top there are none: what is new shall be seen there. */
  let anchors: Anchor<Item>[] = [];
  /** The item that stays in the first row while columns come and go. */
  let place = 0;
  let scrollTop = 0;

  // Before the rows change: near the end of a list that gets shorter the browser scrolls, too.
  watch([nodes, layout.rowCount, rowHeight], () => (scrollTop = visible.scrollTop()));
  watch(
    [nodes, layout.rowCount, rowHeight, firstRow, edited],
    ([items, rowCount, height], [itemsBefore, rowCountBefore, heightBefore]) => {
      const areOthers = items !== itemsBefore;
      const moved = areOthers || rowCount !== rowCountBefore || height !== heightBefore;
      // One that moved alone, as after a rename, leads nowhere.
      const leads = ({ item, next }: Anchor<Item>) =>
        !areOthers || item === edited() || isPair(items, item, next);
      const anchor = moved && anchors.find(leads);
      if (anchor) {
        place = items.indexOf(anchor.item);
        const shift = layout.rowOf(place) - anchor.row;
        const top = (scrollTop / heightBefore + shift) * height;
        if (top !== scrollTop) visible.scrollTo(top);
      } else if (areOthers || layout.rowOf(place) !== firstRow.value) {
        place = layout.startOf(firstRow.value);
      }
      anchors = anchor || firstRow.value > 0 ? anchorsFrom(items, place, MOST_ANCHORS) : [];
      anchors.unshift(...editedAnchor(items));
    },
    { flush: 'post' },
  );
}

interface Anchor<Item> {
  item: Item;
  next: Item | undefined;
  row: number;
}

const MOST_ANCHORS = 10;

function isPair<Item>(items: readonly Item[], item: Item, next: Item | undefined): boolean {
  const place = items.indexOf(item);
  return place >= 0 && items[place + 1] === next;
}
