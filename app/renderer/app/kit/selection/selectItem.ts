import type { Directive } from 'vue';

/** Called with whether the selection rectangle covers the item. */
export type ItemToggle = (covered: boolean) => void;

/** Marks the elements that count as items, for rectangles and for clicks beside them. */
export const ITEM_ATTRIBUTE = 'data-select-item';

const toggles = new WeakMap<Element, ItemToggle>();

/** Makes an element selectable by the rectangle of the `v-select-box` around it. */
export const vSelectItem: Directive<HTMLElement, ItemToggle> = {
  mounted(element, { value }) {
    element.setAttribute(ITEM_ATTRIBUTE, '');
    toggles.set(element, value);
  },
  updated(element, { value }) {
    toggles.set(element, value);
  },
};

export function itemsInside(container: Element): { element: Element; toggle: ItemToggle }[] {
  return [...container.querySelectorAll(`[${ITEM_ATTRIBUTE}]`)].flatMap((element) => {
    const toggle = toggles.get(element);
    return toggle ? [{ element, toggle }] : [];
  });
}
