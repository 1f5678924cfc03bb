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
  /** At the top there is none: what is new shall be seen there. */
  let first: { item: Item; row: number } | undefined;
  let scrollTop = 0;

  // Before the rows change: near the end of a list that gets shorter the browser scrolls, too.
  watch(nodes, () => (scrollTop = scrollBox.value?.scrollTop ?? 0));
  watch(
    [nodes, firstRow, () => layout.rowCount(), rowHeight],
    ([items], [itemsBefore]) => {
      const place = first && items !== itemsBefore ? items.indexOf(first.item) : -1;
      if (first && place >= 0) {
        const row = layout.rowOf(place);
        if (row !== first.row) {
          scrollBox.value!.scrollTop = scrollTop + (row - first.row) * rowHeight();
        }
        first.row = row;
        return;
      }
      const item = items[layout.startOf(firstRow.value)];
      first = firstRow.value > 0 && item ? { item, row: firstRow.value } : undefined;
    },
    { flush: 'post' },
  );
}
