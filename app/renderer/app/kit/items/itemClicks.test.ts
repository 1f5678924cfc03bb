// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { reactive } from 'vue';
import { clickedItem } from './itemClicks';

it('reads nothing of the items that it tells apart: what was ever watched stays larger', () => {
  const read = vi.fn();
  const item = reactive({
    // A test for a promise looks up `then`, so this getter would betray a watcher that returned
    // the bare item.
    get then() {
      return read();
    },
  });
  clickedItem(() => item);
  expect(read).not.toHaveBeenCalled();
});
