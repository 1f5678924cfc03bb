import {
  computed,
  onActivated,
  onBeforeUnmount,
  onMounted,
  ref,
  toValue,
  watch,
  type MaybeRefOrGetter,
  type Ref,
} from 'vue';
import { useHeldBar } from './heldBar';
import { isNearEnd } from './nearEnd';

export interface VisibleRows {
  /** The topmost one in view. */
  readonly firstRow: Readonly<Ref<number>>;
  /** Places of the rows to draw, in order. */
  readonly rows: Readonly<Ref<number[]>>;
  /** At most so many rows are drawn at once, besides a kept one. */
  readonly rowLimit: Readonly<Ref<number>>;
  readonly totalHeight: Readonly<Ref<number>>;
  /** So many pixels of it are cut off at its top for now. */
  readonly cutOff: Readonly<Ref<number>>;
  /** Also while the page is out of the document, where its elements are at their top. */
  scrollTop(): number;
  /** A page that is out of the document comes back with it. */
  scrollTo(top: number): void;
  scrollToRow(row: number): void;
  /** The first and the last one that the user sees, at least half of it. */
  rowsInView(): readonly [number, number];
}

/** Pixels drawn beyond each end of the visible part, so that a turn of the wheel finds rows there. */
const RESERVED_HEIGHT = 320;

/**
 * Which rows of a long list lie in view. All rows have one height, so a list of any length scrolls
 * as fast as a short one.
 */
export function useVisibleRows(
  scrollBox: Readonly<Ref<HTMLElement | null>>,
  options: {
    count: () => number;
    height: MaybeRefOrGetter<number>;
    /** A row that stays drawn wherever the list is scrolled: the one where the keyboard is. */
    keptRow?: () => number;
    /** After the user scrolled, or because the rows don't fill the box. */
    nearEnd: (scrolled: boolean) => void;
  },
): VisibleRows {
  let scrollTop = 0;
  const first = ref(0);
  const visible = ref(0);
  const rowHeight = () => toValue(options.height);
  const totalHeight = computed(() => options.count() * rowHeight());

  const cutOff = useHeldBar(scrollBox, () => totalHeight.value);

  const reserve = () => Math.ceil(RESERVED_HEIGHT / rowHeight());
  const rows = computed(() => {
    const start = Math.max(0, first.value - reserve());
    const end = Math.min(options.count(), first.value + visible.value + reserve());
    const places = Array.from({ length: Math.max(0, end - start) }, (_, offset) => start + offset);
    const kept = options.keptRow?.() ?? -1;
    if (kept >= 0 && kept < start) return [kept, ...places];
    if (kept >= end) return [...places, kept];
    return places;
  });

  function measure(): void {
    const box = scrollBox.value;
    // A page that is kept alive but hidden has no height; its rows stay as they are.
    const height = box?.clientHeight || (visible.value ? 0 : window.innerHeight);
    if (!box || !height) return;
    visible.value = Math.ceil(height / rowHeight()) + 1;
    scrollTop = box.scrollTop;
    first.value = Math.floor((scrollTop + cutOff.value) / rowHeight());
  }

  function follow(scrolled: boolean): void {
    measure();
    const box = scrollBox.value;
    if (!box?.clientHeight || !options.count()) return;
    if (isNearEnd(box)) options.nearEnd(scrolled);
  }

  const sizes = new ResizeObserver(() => follow(false));
  onMounted(() => {
    measure();
    scrollBox.value?.addEventListener('scroll', () => follow(true), { passive: true });
    if (scrollBox.value) sizes.observe(scrollBox.value);
  });
  onActivated(() => {
    // A page that was taken out of the document comes back scrolled to its top.
    if (scrollBox.value) scrollBox.value.scrollTop = scrollTop;
  });
  onBeforeUnmount(() => sizes.disconnect());
  // When the last listed row goes, nothing is left to scroll for those that were never listed.
  watch(totalHeight, (height) => (height ? follow(false) : options.nearEnd(false)), {
    flush: 'post',
  });

  return {
    firstRow: first,
    rows,
    rowLimit: computed(() => visible.value + 2 * reserve()),
    totalHeight,
    cutOff,
    scrollTop: () => (scrollBox.value?.clientHeight ? scrollBox.value.scrollTop : scrollTop),
    scrollTo(top) {
      scrollTop = top;
      if (scrollBox.value) scrollBox.value.scrollTop = top;
      // The browser draws the page once before it tells of the scrolling.
      measure();
    },
    scrollToRow(row) {
      const box = scrollBox.value;
      if (!box) return;
      const top = row * rowHeight() - cutOff.value;
      const bottom = top + rowHeight();
      if (top < box.scrollTop) box.scrollTop = top;
      else if (bottom > box.scrollTop + box.clientHeight) {
        box.scrollTop = bottom - box.clientHeight;
      }
    },
    rowsInView() {
      const box = scrollBox.value;
      // Nothing has been laid out that could have been scrolled away.
      if (!box?.clientHeight) return [0, options.count() - 1];
      const top = box.scrollTop + cutOff.value;
      const below = Math.round((top + box.clientHeight) / rowHeight());
      return [Math.round(top / rowHeight()), Math.min(below, options.count()) - 1];
    },
  };
}
