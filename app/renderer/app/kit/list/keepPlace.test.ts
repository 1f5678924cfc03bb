// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { nextTick, ref, shallowRef } from 'vue';
import { keepPlace } from './keepPlace';
import { fullRows } from './rowLayout';

/**
 * A hundred items, each equal to its first index, in rows of 10 px, ten of which are in view.
 */
function openList() {
  const box = document.createElement('div');
  Object.defineProperty(box, 'clientHeight', { value: 100 });
  const items = shallowRef(Array.from({ length: 100 }, (_, index) => index));
  const columns = ref(1);
  const height = ref(10);
  const firstRow = ref(0);
  const edited = ref<number>();
  const current = ref<number>();
  // Nothing here listens to scrolling, so the first row must be measured anew whenever the box has
  // moved.
  const measure = () => (firstRow.value = Math.floor(box.scrollTop / height.value));
  keepPlace(shallowRef(box), {
    nodes: () => items.value,
    layout: fullRows(
      () => items.value.length,
      () => columns.value,
    ),
    rowHeight: () => height.value,
    visible: {
      firstRow,
      scrollTop: () => box.scrollTop,
      scrollTo(top) {
        box.scrollTop = top;
        measure();
      },
    },
    edited: () => edited.value,
    current: () => current.value,
  });
  const scrollTo = async (top: number) => {
    box.scrollTop = top;
    measure();
    await nextTick();
  };
  const resize = async (newColumns: number, newHeight: number) => {
    columns.value = newColumns;
    height.value = newHeight;
    await nextTick();
    // By now the watcher has scrolled the box; this measures again, as a late scroll event would.
    await scrollTo(box.scrollTop);
  };
  return { box, items, edited, current, scrollTo, resize };
}

it('follows items that move together, but none that moves alone', async () => {
  const { box, items, scrollTo } = openList();
  await scrollTo(500);
  items.value = [-2, -1, ...items.value];
  await nextTick();
  expect(box.scrollTop).toBe(520);
  await scrollTo(520);
  // Item 50 jumps from the first visible row to the front. Items 51 and 52 still follow each
  // other, at places 53 and 54, so row 52 stays first.
  items.value = [50, ...items.value.filter((item) => item !== 50)];
  await nextTick();
  expect(box.scrollTop).toBe(520);
});

it('stays with an item that its new name leads away step by step, until the user goes on', async () => {
  const { box, items, edited, current } = openList();
  const others = items.value.filter((item) => item !== 5);
  const put = (place: number) => {
    items.value = others.toSpliced(place, 0, 5);
    return nextTick();
  };
  edited.value = current.value = 5;
  await nextTick();
  edited.value = undefined;
  // The item was five rows below the top of the view and stays so: place 60 gives 550 px, and 80
  // gives 750.
  await put(60);
  expect(box.scrollTop).toBe(550);
  await put(80);
  expect(box.scrollTop).toBe(750);
  // With the keyboard elsewhere item 5 is no longer followed; the first visible row is, which now
  // holds item 76.
  current.value = 79;
  await nextTick();
  await put(20);
  // It only makes room for one more above.
  expect(box.scrollTop).toBe(760);
});

it('shows what is new at the top also after a naming', async () => {
  const { box, items, edited, current } = openList();
  edited.value = current.value = 5;
  await nextTick();
  edited.value = undefined;
  await nextTick();
  // Item 4 is still right ahead of 5, so the named item doesn't count as moved, and at the top no
  // row is held.
  items.value = [-2, -1, ...items.value];
  await nextTick();
  expect(box.scrollTop).toBe(0);
});

it.each([
  { what: 'more than is in view', isLeft: (item: number) => item < 20 || item > 79, top: 80 },
  { what: 'every other one', isLeft: (item: number) => item % 2 === 1, top: 51 },
  { what: 'all behind it', isLeft: (item: number) => item < 20 || item > 99, top: 100 },
  { what: 'all that were listed', isLeft: (item: number) => item > 99, top: 100 },
])('shows what came behind the deleted ones where they stood: $what', async ({ isLeft, top }) => {
  const { box, items, scrollTo } = openList();
  await scrollTo(500);
  // In the first case 19 is the last item left ahead of 50, so the view begins at place 20, where
  // 80 now stands.
  items.value = Array.from({ length: 200 }, (_, item) => item).filter(isLeft);
  await nextTick();
  expect(items.value[box.scrollTop / 10]).toBe(top);
});

it('has the same item in its first row, however often the columns change', async () => {
  const { box, scrollTo, resize } = openList();
  await scrollTo(505);
  // Item 50 gets into row 16, and the half row scrolled past is kept. Going on from that row's
  // first item, 48, would not lead back to 505.
  await resize(3, 20);
  expect(box.scrollTop).toBe(16.5 * 20);
  await resize(7, 10);
  expect(box.scrollTop).toBe(75);
  await resize(1, 10);
  expect(box.scrollTop).toBe(505);
});
