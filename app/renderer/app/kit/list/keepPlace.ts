import { watch, type Ref } from 'vue';
import type { RowLayout } from './rowLayout';

/** What comes or goes above the visible part moves nothing that the user looks at. */
export function keepPlace<Item>(
  scrollBox: Readonly<Ref<HTMLElement | null>>,
  options: {
    nodes: () => Item[];
    layout: RowLayout;
    rowHeight: () => number;
    firstRow: Readonly<Ref<number>>;
  },
): void {
  const { nodes, layout, rowHeight, firstRow } = options;
  const anchorsFrom = (items: readonly Item[], start: number): Anchor<Item>[] =>
    items.slice(start, start + MOST_ANCHORS).map((item, offset) => ({
      item,
      next: items[start + offset + 1],
      row: layout.rowOf(start + offset),
    }));
  /** From the first visible item on. At the top there are none: what is new shall be seen there. */
  let anchors: Anchor<Item>[] = [];
  let scrollTop = 0;

  // Before the rows change: near the end of a list that gets shorter the browser scrolls, too.
  watch(nodes, () => (scrollTop = scrollBox.value?.scrollTop ?? 0));
  watch(
    [nodes, firstRow, () => layout.rowCount(), rowHeight],
    ([items], [itemsBefore]) => {
      // One that moved alone, as after a rename, leads nowhere.
      const anchor =
        items !== itemsBefore && anchors.find(({ item, next }) => isPair(items, item, next));
      let place = layout.startOf(firstRow.value);
      if (anchor) {
        place = items.indexOf(anchor.item);
        const shift = layout.rowOf(place) - anchor.row;
        if (shift !== 0) scrollBox.value!.scrollTop = scrollTop + shift * rowHeight();
      }
      anchors = anchor || firstRow.value > 0 ? anchorsFrom(items, place) : [];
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
