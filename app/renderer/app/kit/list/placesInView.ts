import { beginsInView } from './rowLayout';

/** The places of the first and the last item that the user sees, at least half of it. */
export function placesInView<Item>(
  box: HTMLElement,
  items: readonly Item[],
  elementOf: (item: Item) => Element | null,
): readonly [number, number] {
  const { top, bottom } = box.getBoundingClientRect();
  const isInView = (item: Item): boolean => {
    const element = elementOf(item)?.getBoundingClientRect();
    const middle = element && (element.top + element.bottom) / 2;
    return middle !== undefined && middle >= top && middle <= bottom;
  };
  return [items.findIndex(isInView), items.findLastIndex(isInView)];
}

/** For elements that have the keyboard themselves: the one to which a key leads, by itself to the place `to`. */
export function elementOfKey(
  key: string,
  box: HTMLElement,
  elements: readonly HTMLElement[],
  from: number,
  to: number,
): HTMLElement | undefined {
  const inView = placesInView(box, elements, (element) => element);
  return elements[beginsInView(key, from, inView) ? inView[0] : to];
}
