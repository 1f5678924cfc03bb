import type { Directive } from 'vue';
import { endPress, isButtonDown, keepKeys, latestPress, startHold } from '@shared/gestures';
import { findScrollArea } from '../directives/findScrollArea';
import {
  coveredRange,
  drawnBand,
  rangeHolds,
  rangesMeet,
  type BandStart,
  type Point,
  type Range,
} from './bandGeometry';
import { ITEM_ATTRIBUTE, itemsInside, type ItemToggle } from './selectItem';

export interface SelectBoxBinding {
  /** A rectangle starts only when this doesn't return false. */
  selectEnable: () => boolean;
  /**
   * True while a rectangle is drawn; false for a click outside every item, and when a rectangle begins: what is
   * selected far away isn't there to be covered or left out.
   */
  selectCallback: (drawing: boolean) => void;
  /**
   * The covered part of the content, for lists that draw only what is visible: they select by
   * position. The others leave it out and mark their items with `v-select-item`.
   */
  selectRange?: (range: Range) => void;
}

/**
 * Selection by a rectangle drawn with the mouse over the items of a scrolling list. Hears presses
 * and clicks on the whole page or dialog, so that a click beside every item can clear the selection.
 */
export const vSelectBox: Directive<HTMLElement, SelectBoxBinding> = {
  mounted(container, { value }) {
    const box = new SelectBox(container, value);
    boxes.set(container, box);
    box.listen();
  },
  updated(container, { value }) {
    const box = boxes.get(container);
    if (box) box.binding = value;
  },
  beforeUnmount(container) {
    boxes.get(container)?.dispose();
  },
};

const boxes = new WeakMap<HTMLElement, SelectBox>();

/** How far the pointer moves before a press becomes a rectangle. */
const START_DISTANCE = 20;
const NOWHERE: Range = { x1: Infinity, x2: -Infinity, y1: Infinity, y2: -Infinity };

class SelectBox {
  private readonly page: HTMLElement;
  private endBand: (() => void) | undefined;

  constructor(
    private readonly container: HTMLElement,
    public binding: SelectBoxBinding,
  ) {
    this.page = container.closest('[role="dialog"], #app') ?? document.body;
  }

  listen(): void {
    this.page.addEventListener('mousedown', this.press);
    this.page.addEventListener('click', this.click);
  }

  dispose(): void {
    this.page.removeEventListener('mousedown', this.press);
    this.page.removeEventListener('click', this.click);
    this.endBand?.();
  }

  private readonly click = (event: MouseEvent): void => {
    const isOnItem = event
      .composedPath()
      .some(
        (element) =>
          element instanceof Element &&
          element.hasAttribute(ITEM_ATTRIBUTE) &&
          this.container.contains(element),
      );
    // Between the items a click beside an open menu only closes that: hundreds may be selected for it.
    const isForMenu = latestPress()?.closesMenu && this.container.contains(event.target as Node);
    if (!isOnItem && !isForMenu) this.binding.selectCallback(false);
  };

  private readonly press = (event: MouseEvent): void => {
    if (this.endBand || this.binding.selectEnable() === false) return;
    if (!(event.target instanceof Node) || !this.container.contains(event.target)) return;
    const scrollBox = findScrollArea(this.container, ['auto']);
    if (!scrollBox) return;
    const { left, right, top, bottom } = scrollBox.getBoundingClientRect();
    const scrollBar = scrollBox.offsetWidth - scrollBox.clientWidth;
    const start: BandStart = {
      press: pointOf(event),
      scroll: scrollOf(scrollBox),
      box: { x1: left, x2: right - scrollBar, y1: top, y2: bottom },
    };
    if (rangeHolds(start.box, start.press)) this.follow(start, scrollBox);
  };

  private follow(start: BandStart, scrollBox: HTMLElement): void {
    let band: HTMLElement | undefined;
    const items = new Map<Element, MeasuredItem>();
    let pointer = start.press;

    const apply = () => {
      // The view may have been put away meanwhile.
      if (!band || !this.container.isConnected) return;
      const scroll = scrollOf(scrollBox);
      place(band, drawnBand(start, pointer, scroll));
      select(coveredRange(start, pointer, scroll));
    };
    const select = (range: Range) => {
      measureItems(this.container, scrollBox, items);
      for (const item of items.values()) item.toggle(rangesMeet(item.range, range));
      this.binding.selectRange?.(range);
      this.binding.selectCallback(true);
    };
    const move = (event: MouseEvent) => {
      if (!isButtonDown(event)) return end();
      pointer = pointOf(event);
      if (band) return apply();
      const distance = Math.max(
        Math.abs(pointer.x - start.press.x),
        Math.abs(pointer.y - start.press.y),
      );
      if (distance <= START_DISTANCE) return;
      band = createBand();
      startHold();
      this.binding.selectCallback(false);
    };
    const end = () => {
      apply();
      stop();
    };
    const letGoOfKeys = keepKeys(({ key }) => {
      if (!band || key !== 'Escape') return false;
      select(NOWHERE);
      stop();
      return true;
    });
    const stop = () => {
      document.removeEventListener('mousemove', move);
      document.removeEventListener('mouseup', move);
      scrollBox.removeEventListener('scroll', apply);
      letGoOfKeys();
      if (band) endPress();
      band?.remove();
      this.endBand = undefined;
    };
    document.addEventListener('mousemove', move);
    document.addEventListener('mouseup', move);
    scrollBox.addEventListener('scroll', apply, { passive: true });
    this.endBand = end;
  }
}

interface MeasuredItem {
  range: Range;
  toggle: ItemToggle;
}

/**
 * A long list draws its rows only as they come near, and those that have gone again still count. Rows may get their
 * true height only in view, and push the others down.
 */
function measureItems(
  container: HTMLElement,
  scrollBox: HTMLElement,
  items: Map<Element, MeasuredItem>,
): void {
  const box = scrollBox.getBoundingClientRect();
  const scroll = scrollOf(scrollBox);
  for (const { element, toggle } of itemsInside(container)) {
    const { left, right, top, bottom } = element.getBoundingClientRect();
    const range = {
      x1: left - box.left + scroll.x,
      x2: right - box.left + scroll.x,
      y1: top - box.top + scroll.y,
      y2: bottom - box.top + scroll.y,
    };
    items.set(element, { range, toggle });
  }
}

/** Lets the wheel through, so that the list scrolls under the rectangle. */
function createBand(): HTMLElement {
  const band = document.createElement('div');
  band.className = 'mod-selectable-helper';
  Object.assign(band.style, {
    position: 'fixed',
    zIndex: '888',
    border: '1px solid var(--zv-accent)',
    borderRadius: '2px',
    background: 'rgb(36 94 235 / 10%)',
    pointerEvents: 'none',
  });
  document.body.append(band);
  return band;
}

function place(band: HTMLElement, { x1, x2, y1, y2 }: Range): void {
  Object.assign(band.style, {
    left: `${x1}px`,
    top: `${y1}px`,
    width: `${x2 - x1}px`,
    height: `${y2 - y1}px`,
  });
}

function pointOf(event: MouseEvent): Point {
  return { x: event.clientX, y: event.clientY };
}

function scrollOf(element: HTMLElement): Point {
  return { x: element.scrollLeft, y: element.scrollTop };
}
