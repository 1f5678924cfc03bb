// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { nextTick, ref } from 'vue';
import { keepFilled } from './keepFilled';

// Each item adds 40 px, so 20 of them make 800: enough for a box of 600, while 2100 px take 60
// items and thus two more pages.
it.each([
  { height: 2100, asked: 2, listed: 60 },
  { height: 600, asked: 0, listed: 20 },
  { height: 0, asked: 0, listed: 20 },
])('a box of $height px asks for $asked more pages of 20', async ({ height, asked, listed }) => {
  const count = ref(0);
  const box = { clientHeight: height } as HTMLElement;
  // A browser never reports less scrollHeight than clientHeight, so a box with room to spare has
  // both alike.
  Object.defineProperty(box, 'scrollHeight', { get: () => Math.max(height, count.value * 40) });
  const loadMore = vi.fn(() => (count.value += 20));
  keepFilled(ref(box), () => count.value, loadMore);

  count.value = 20;
  for (let turn = 0; turn < 6; turn += 1) await nextTick();
  expect([loadMore.mock.calls.length, count.value]).toEqual([asked, listed]);
});

it('asks again only when items have come', async () => {
  const count = ref(0);
  const box = { clientHeight: 900, scrollHeight: 900 } as HTMLElement;
  const failToLoad = vi.fn();
  // The count stays at 20 after the call, so the watcher doesn't run again though the box is still
  // unfilled.
  keepFilled(ref(box), () => count.value, failToLoad);
  count.value = 20;
  for (let turn = 0; turn < 3; turn += 1) await nextTick();
  expect(failToLoad).toHaveBeenCalledOnce();
});
