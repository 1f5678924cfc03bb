import { computed, type ComputedRef } from 'vue';
import { holds } from '@shared/gestures';

/**
 * What a list shows of its items. While something is dragged, or a rectangle drawn over them, they change only
 * behind the last one, or that would be for another item than the one that the user sees there.
 */
export function steadyItems<Item>(items: () => Item[]): ComputedRef<Item[]> {
  return computed<Item[]>((shown) => {
    const latest = items();
    if (!holds() || !shown?.length) return latest;
    const held = new Set(shown);
    const last = latest.findLastIndex((item) => held.has(item));
    return last < 0 ? shown : [...shown, ...latest.slice(last + 1)];
  });
}
