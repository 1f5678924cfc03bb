import { computed, ref, type ComputedRef } from 'vue';

const isDragging = ref(false);
/** Not before the drop has been taken. */
const endDrag = () => void setTimeout(() => (isDragging.value = false));

window.addEventListener('dragenter', () => (isDragging.value = true), { capture: true });
window.addEventListener('dragleave', (event) => !event.relatedTarget && endDrag(), {
  capture: true,
});
// The browser tells of no end when what was dragged has gone from the page.
for (const end of ['drop', 'dragend', 'mousedown']) {
  window.addEventListener(end, endDrag, { capture: true });
}

/**
 * What a list shows of its items. While something is dragged they change only behind the last one, or it
 * would be dropped into a folder that has just come under the pointer.
 */
export function steadyItems<Item>(items: () => Item[]): ComputedRef<Item[]> {
  return computed<Item[]>((shown) => {
    const latest = items();
    if (!isDragging.value || !shown) return latest;
    return shown.every((item, place) => item === latest[place]) ? latest : shown;
  });
}
