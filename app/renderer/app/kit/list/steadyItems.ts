import { computed, ref, type ComputedRef } from 'vue';

const areHeld = ref(false);
export const holdItems = () => void (areHeld.value = true);
/** Not before the drop has been taken. */
export const releaseItems = () => void setTimeout(() => (areHeld.value = false));

window.addEventListener('dragenter', holdItems, { capture: true });
window.addEventListener('dragleave', (event) => !event.relatedTarget && releaseItems(), {
  capture: true,
});
// The browser tells of no end when what was dragged has gone from the page.
for (const end of ['drop', 'dragend', 'mousedown']) {
  window.addEventListener(end, releaseItems, { capture: true });
}

/**
 * What a list shows of its items. While something is dragged, or a rectangle drawn over them, they change only
 * behind the last one, or that would be for another item than the one that the user sees there.
 */
export function steadyItems<Item>(items: () => Item[]): ComputedRef<Item[]> {
  return computed<Item[]>((shown) => {
    const latest = items();
    if (!areHeld.value || !shown?.length) return latest;
    const held = new Set(shown);
    const last = latest.findLastIndex((item) => held.has(item));
    return last < 0 ? shown : [...shown, ...latest.slice(last + 1)];
  });
}
