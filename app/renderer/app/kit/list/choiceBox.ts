import { computed, nextTick, ref, shallowRef } from 'vue';
import type { ListBox } from './listBox';
import { beginsInView, rowsOfKey } from './rowLayout';
import { useVisibleRows } from './visibleRows';

interface ChoiceBoxOptions {
  count: () => number;
  height: number;
  /** The row that has the keyboard; -1 while none has. */
  current: () => number;
  /** An arrow key leads there. */
  walkTo: (row: number) => void;
  /** The other keys; answers whether it has taken one. */
  act: (event: KeyboardEvent) => boolean;
  /** Stays drawn wherever the box is scrolled; else that is the current one. */
  keptRow?: () => number;
}

/** Vue's own ids begin anew in each dialog that is mounted by itself. */
let boxCount = 0;

/** The inside of a `ZvListBox` with rows of one height, of which one is chosen. Only those in view are drawn. */
export function useChoiceBox(options: ChoiceBoxOptions) {
  const { count, height, current } = options;
  const element = shallowRef<HTMLElement | null>(null);
  const id = `choices-${(boxCount += 1)}`;
  const rowId = (row: number) => `${id}-${row}`;
  const { rows, totalHeight, rowsInView } = useVisibleRows(element, {
    count,
    height,
    keptRow: options.keptRow ?? current,
    nearEnd: () => {},
  });

  function press(event: KeyboardEvent): boolean {
    const way = rowsOfKey(event.key, Math.floor(element.value!.clientHeight / height));
    if (!way) return options.act(event);
    const inView = rowsInView();
    const row = beginsInView(event.key, current(), inView) ? inView[0] : current() + way;
    options.walkTo(Math.max(0, Math.min(row, count() - 1)));
    return true;
  }

  const list: ListBox = {
    element,
    showsKeyboard: ref(false),
    count,
    hasLoadDone: () => true,
    activeDescendant: computed(() => (current() < 0 ? undefined : rowId(current()))),
    pressKey(event) {
      if (event.target !== event.currentTarget || !press(event)) return false;
      event.preventDefault();
      event.stopPropagation();
      return true;
    },
  };
  return {
    list,
    rows,
    totalHeight,
    rowId,
    focus: () => element.value?.focus({ preventScroll: true }),
    /** Also sideways. */
    async revealCurrent(): Promise<void> {
      await nextTick();
      const row = document.getElementById(rowId(current()));
      row?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    },
  };
}
