// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { nextTick, ref, shallowRef } from 'vue';
import { keepPlace } from './keepPlace';
import type { RowLayout } from './rowLayout';

it('follows items that move together, but none that moves alone', async () => {
  const box = document.createElement('div');
  const items = shallowRef(Array.from({ length: 100 }, (_, index) => index));
  const firstRow = ref(0);
  const layout = {
    rowOf: (place: number) => place,
    startOf: (row: number) => row,
    rowCount: () => items.value.length,
  } as RowLayout;
  keepPlace(shallowRef(box), {
    nodes: () => items.value,
    layout,
    rowHeight: () => 10,
    visible: {
      firstRow,
      scrollTop: () => box.scrollTop,
      scrollTo: (top) => (box.scrollTop = top),
    },
    edited: () => undefined,
  });
  const scrollTo = async (row: number) => {
    box.scrollTop = row * 10;
    firstRow.value = row;
    await nextTick();
  };
  await scrollTo(50);
  items.value = [-2, -1, ...items.value];
  await nextTick();
  expect(box.scrollTop).toBe(520);
  await scrollTo(52);
  items.value = [50, ...items.value.filter((item) => item !== 50)];
  await nextTick();
  expect(box.scrollTop).toBe(520);
});
