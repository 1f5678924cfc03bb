// @vitest-environment happy-dom
import { mount, type VueWrapper } from '@vue/test-utils';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { defineComponent, ref } from 'vue';
import { steadyItems } from '../list/steadyItems';
import { coveredRange, drawnBand } from './bandGeometry';
import { vSelectBox } from './selectBox';
import { vSelectItem } from './selectItem';

/**
 * The scroll box in page coordinates, the same edges that the faked rectangle of 400 × 300 at
 * (100, 50) gives below.
 */
const box = { x1: 100, x2: 500, y1: 50, y2: 350 };
let wrapper: VueWrapper;
let page: HTMLElement;
/**
 * Which rows the rectangle covers, by place from 0. The array is emptied in place between tests,
 * so it stays the same object that the toggles write to.
 */
const covered = [false, false, false, false];
const selectCallback = vi.fn();
let enabled: boolean;

/** Four rows of 50 px in a scrolling box of 400 × 300 px. */
const List = defineComponent({
  directives: { selectBox: vSelectBox, selectItem: vSelectItem },
  setup: () => ({
    binding: { selectEnable: () => enabled, selectCallback },
    toggle: (row: number) => (value: boolean) => (covered[row] = value),
  }),
  template: `<div v-select-box="binding" class="box" style="overflow-y: auto">
    <p v-for="row in 4" v-select-item="toggle(row - 1)" :key="row">{{ row }}</p></div>`,
});

beforeEach(() => {
  enabled = true;
  covered.fill(false);
  selectCallback.mockReset();
  page = document.createElement('div');
  // `SelectBox` looks for its page with `closest('[role="dialog"], #app')` when the directive is
  // mounted, so the id must be there before the list is. Without it the listeners would go to the
  // body.
  page.id = 'app';
  document.body.append(page);
  wrapper = mount(List, { attachTo: page });
  // happy-dom lays nothing out, so the rectangles must be given by hand. A press counts only when
  // it falls within x 100 to 500 and y 50 to 350.
  wrapper.element.getBoundingClientRect = () => new DOMRect(100, 50, 400, 300);
  wrapper.findAll('p').forEach((row, place) => {
    // The rows lie at y 50–100, 100–150, 150–200 and 200–250, which leaves 250–350 as empty space
    // in the box.
    row.element.getBoundingClientRect = () => new DOMRect(100, 50 + place * 50, 400, 50);
  });
});
afterEach(() => {
  // Unmounting comes first because it disposes of the box: a rectangle that a test left open ends
  // there and takes its listeners off `document`, which outlives the test.
  wrapper.unmount();
  page.remove();
});

/**
 * Moves and releases go to `document` in most tests, since that is where a rectangle listens once
 * the press has begun it. `SelectBox` handles `mousemove` and `mouseup` with one function and
 * tells them apart by whether a button is down, hence the value of `buttons`.
 */
function mouse(type: string, x: number, y: number, target: EventTarget = wrapper.element): void {
  const detail = type === 'click' ? 1 : 0;
  const buttons = type === 'mousedown' || type === 'mousemove' ? 1 : 0;
  const event = { clientX: x, clientY: y, bubbles: true, detail, buttons };
  target.dispatchEvent(new MouseEvent(type, event));
}

it('selects exactly the items that the rectangle touches, back and forth', () => {
  mouse('mousedown', 200, 60);
  // A move of 35 px creates the rectangle but selects nothing yet; the next move is the first that
  // toggles rows.
  mouse('mousemove', 200, 95, document);
  // From y 60 to 160 the rectangle reaches 10 px into the third row, which starts at 150. Back at
  // 120 it ends within the second.
  mouse('mousemove', 200, 160, document);
  expect(covered).toEqual([true, true, true, false]);
  mouse('mousemove', 200, 120, document);
  expect(covered).toEqual([true, true, false, false]);
  mouse('mouseup', 200, 120, document);
  expect(document.querySelector('.mod-selectable-helper')).toBeNull();
  // The release has removed the listeners, so a later move changes nothing.
  mouse('mousemove', 200, 300, document);
  expect(covered).toEqual([true, true, false, false]);
});

it('ends with nothing selected by Escape, whatever the hand does before it lets go', () => {
  mouse('mousedown', 200, 60);
  mouse('mousemove', 200, 95, document);
  mouse('mousemove', 200, 160, document);
  const isHeard = vi.fn();
  // With `once` the listener would go after its first call. The first Escape is kept from it, so
  // it is still there for the second.
  document.addEventListener('keydown', isHeard, { once: true });
  const press = () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  press();
  expect(document.querySelector('.mod-selectable-helper')).toBeNull();
  // Escape has already ended the rectangle, so neither this move nor the release may select the
  // rows again.
  mouse('mousemove', 200, 200, document);
  mouse('mouseup', 200, 200, document);
  expect(covered).toEqual([false, false, false, false]);
  expect(isHeard).not.toHaveBeenCalled();
  // The keys are let go with the rectangle, and Escape reaches the rest of the page again.
  press();
  expect(isHeard).toHaveBeenCalled();
});

it('ends where it was when the system has kept the release to itself', async () => {
  const items = ref(['a']);
  const shown = steadyItems(() => items.value);
  // Reading the value here has the list shown once before it is held; the change to `items` then
  // comes during the drag.
  expect(shown.value).toEqual(['a']);
  mouse('mousedown', 200, 60);
  mouse('mousemove', 200, 95, document);
  mouse('mousemove', 200, 120, document);
  items.value = ['new', 'a'];
  // A move with no button down tells that the release was missed. The rectangle ends at the last
  // pointer it knew, y 120, and not at 300, so two rows stay selected instead of four.
  document.dispatchEvent(
    new MouseEvent('mousemove', { clientX: 200, clientY: 300, bubbles: true }),
  );
  expect(document.querySelector('.mod-selectable-helper')).toBeNull();
  expect(covered).toEqual([true, true, false, false]);
  // The list held during the drag catches up once the press is ended, though not at once.
  await vi.waitFor(() => expect(shown.value).toEqual(['new', 'a']));
});

it('selects what it covers at its end, where rows in view have grown and pushed others down', () => {
  mouse('mousedown', 200, 60);
  mouse('mousemove', 200, 95, document);
  mouse('mousemove', 200, 160, document);
  // The third row now starts at y 170, below the rectangle's end at 160. The release measures the
  // rows again before it selects, so the row that was covered a moment ago is left out.
  const last = wrapper.findAll('p')[2]!.element;
  last.getBoundingClientRect = () => new DOMRect(100, 170, 400, 50);
  mouse('mouseup', 200, 160, document);
  expect(covered).toEqual([true, true, false, false]);
});

it('is drawn over items that stay in their places', async () => {
  const items = ref(['a', 'b']);
  const shown = steadyItems(() => items.value);
  expect(shown.value).toEqual(['a', 'b']);
  mouse('mousedown', 200, 60);
  mouse('mousemove', 200, 95, document);
  items.value = ['new', 'b', 'next'];
  // While the rectangle is drawn, 'a' keeps its place although 'new' has replaced it, but an item
  // added at the end may appear at once.
  expect(shown.value).toEqual(['a', 'b', 'next']);
  mouse('mouseup', 200, 95, document);
  await vi.waitFor(() => expect(shown.value).toEqual(['new', 'b', 'next']));
});

it('draws nothing within 20 px, while disabled, or from outside the box', () => {
  mouse('mousedown', 200, 60);
  // The distance is the larger of the two axes, here 15 px, so this doesn't start a rectangle
  // although the diagonal is about 21 px.
  mouse('mousemove', 215, 75, document);
  expect(document.querySelector('.mod-selectable-helper')).toBeNull();
  mouse('mouseup', 215, 75, document);

  // The event's target is the box, but x 600 lies beyond its right edge at 500: the position is
  // checked as well as the target.
  mouse('mousedown', 600, 60);
  mouse('mousemove', 650, 160, document);
  enabled = false;
  mouse('mousedown', 200, 60);
  mouse('mousemove', 200, 160, document);
  expect(document.querySelector('.mod-selectable-helper')).toBeNull();
});

it('reports clicks beside the items, but not the one that ends a rectangle', () => {
  mouse('click', 200, 60, wrapper.find('p').element);
  expect(selectCallback).not.toHaveBeenCalled();
  mouse('mousedown', 200, 60);
  mouse('mousemove', 200, 95, document);
  mouse('mouseup', 200, 95, document);
  // The two calls come from the rectangle: false as it begins at the second event, true as the
  // release applies it. The click that follows adds no third, even though it lands on the box and
  // not on a row.
  mouse('click', 200, 95);
  // What was selected before goes as the rectangle begins.
  expect(selectCallback.mock.calls).toEqual([[false], [true]]);
  // This press and click are on the page outside the list. The listeners sit on the page, so the
  // click still clears the selection.
  mouse('mousedown', 10, 10, page);
  mouse('click', 10, 10, page);
  expect(selectCallback).toHaveBeenLastCalledWith(false);
});

it.each([
  ['leaves the selection to an open menu that a click between the items closes', true, false, 0],
  ['clears it by a click elsewhere, whether a menu is open or not', true, true, 1],
  ['clears it whatever menus are there unseen', false, false, 1],
])('%s', (_case, isOpen, isElsewhere, cleared) => {
  const menu = document.createElement('div');
  menu.setAttribute('role', 'menu');
  // Visibility is given by hand, so that the third case can have a menu in the page that isn't
  // seen.
  menu.checkVisibility = () => isOpen;
  page.append(menu);
  // The menu goes in the capture phase, before the press reaches the list's page. By the time of
  // the click it is no longer in the document, so the click handler has to rely on what was noted
  // of the press.
  document.addEventListener('mousedown', () => menu.remove(), { capture: true, once: true });
  const target = isElsewhere ? page : wrapper.element;
  // At y 340 the pointer is below the last row, which ends at 250, but still inside the box.
  mouse('mousedown', 200, 340, target);
  mouse('mouseup', 200, 340, target);
  mouse('click', 200, 340, target);
  expect(selectCallback).toHaveBeenCalledTimes(cleared);
  // The menu is gone by now, so the same click between the items clears the selection in each of
  // the three cases.
  mouse('mousedown', 200, 340);
  mouse('click', 200, 340);
  expect(selectCallback).toHaveBeenCalledTimes(cleared + 1);
});

it('follows the content that scrolls under the rectangle', () => {
  const start = { press: { x: 200, y: 100 }, scroll: { x: 0, y: 0 }, box };
  const pointer = { x: 260, y: 400 };
  const scrolled = { x: 0, y: 80 };
  // The press at y 100 has moved up with the content by 80 to 20, above the box, and is cut to its
  // top at 50. The pointer at 400 is cut to the bottom at 350.
  expect(drawnBand(start, pointer, scrolled)).toEqual({ x1: 200, x2: 260, y1: 50, y2: 350 });
  // The covered range is in coordinates of the content: the press is at 100 − 50 = 50 and the
  // pointer at 400 − 50 + 80 = 430. Unlike the drawn band, it isn't cut to the box.
  expect(coveredRange(start, pointer, scrolled)).toEqual({ x1: 100, x2: 160, y1: 50, y2: 430 });
});
