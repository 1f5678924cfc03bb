import { computed, onScopeDispose, ref, watch, type ComputedRef, type Ref } from 'vue';

/** More new rows at once than the keyboard brings. */
const FAST_STEP = 3;
const SETTLING_TIME = 150;

export interface RowView<Entry> {
  key: number;
  row: number;
  entry: Entry;
}

/**
 * An entry keeps its row view while it is drawn, and one that comes takes the view of one that went.
 * Moving a view in the document costs as much as making it: they come into order when the list rests.
 */
export function useRowViews<Entry>(
  rows: Readonly<Ref<number[]>>,
  entryAt: (row: number) => Entry,
): ComputedRef<RowView<Entry>[]> {
  const isFast = ref(false);
  let settling: ReturnType<typeof setTimeout> | undefined;
  watch(
    () => rows.value[0] ?? 0,
    (first, before) => {
      isFast.value ||= Math.abs(first - before) >= FAST_STEP;
      clearTimeout(settling);
      settling = setTimeout(() => (isFast.value = false), SETTLING_TIME);
    },
  );
  onScopeDispose(() => clearTimeout(settling));

  return computed((before = []) => {
    const keys = new Map(before.map(({ entry, key }) => [entry, key]));
    const taken = new Set(rows.value.map((row) => keys.get(entryAt(row))));
    const free = [...rows.value.keys()].filter((key) => !taken.has(key));
    const views = rows.value.map((row) => {
      const entry = entryAt(row);
      return { key: keys.get(entry) ?? free.shift()!, row, entry };
    });
    return isFast.value ? views.sort((one, other) => one.key - other.key) : views;
  });
}
