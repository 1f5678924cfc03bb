import { computed, ref, type Ref } from 'vue';

const STEP = 30;

/** Filters members or groups by name, and shows more of them with each `showMore`. */
export function useNameSearch<Entry extends { getName(): string }>(entries: () => Entry[]) {
  const keyword = ref('');
  const end = ref(STEP);
  const matching = computed(() => {
    const text = keyword.value.trim().toLowerCase();
    return entries().filter((entry) => entry.getName().toLowerCase().includes(text));
  });
  const shown: Readonly<Ref<Entry[]>> = computed(() => matching.value.slice(0, end.value));
  return { keyword, matching, shown, showMore: () => void (end.value += STEP) };
}
