// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import './index';

const clicked = vi.fn();
beforeEach(() => {
  // A test may end with a click of detail 3, after which a click of detail 1 could count as going
  // on. With a 2 in between, the next 1 has an infinite pause before it and begins anew.
  click(document.body, 2, -10_000);
  clicked.mockClear();
});

function add(name: string): HTMLElement {
  const button = document.createElement('button');
  button.innerHTML = '<i></i>';
  button.addEventListener('click', () => clicked(name));
  document.body.append(button);
  return button;
}

function click(target: Element, detail: number, time = 0): void {
  const event = new MouseEvent('click', { detail, bubbles: true, cancelable: true });
  Object.defineProperty(event, 'timeStamp', { value: time });
  target.dispatchEvent(event);
}

it('gives the second half of a double click to what the first has met alone', () => {
  const below = add('below');
  const tile = add('tile');
  click(tile, 1);
  click(add('opened'), 2);
  click(below, 2);
  // The inside is another now, but the closest control is still the tile.
  tile.innerHTML = '<b></b>';
  click(tile.firstElementChild!, 2);
  click(below, 1);
  click(below, 2);
  expect(clicked.mock.calls.flat()).toEqual(['tile', 'tile', 'below', 'below']);
});

it('takes no second half for another item that is drawn in the same element', () => {
  const row = add('row');
  row.id = 'outer';
  click(row, 1);
  row.id = 'inner';
  click(row, 2);
  expect(clicked).toHaveBeenCalledTimes(1);
});

it('leaves open what a double click has opened', () => {
  const menu = add('menu');
  // The attribute's presence makes it a toggle, whatever its value. So the click at 150 is dropped
  // as a second half, and the one at 900 is a first again.
  menu.setAttribute('aria-expanded', 'false');
  click(menu, 1);
  click(menu, 2, 150);
  click(menu, 1, 900);
  expect(clicked).toHaveBeenCalledTimes(2);
});

// The browser counts on while clicks at one place follow each other quickly, up to three, and then anew.
it.each([
  ['one double click after the other', [0, 150, 600, 750, 1200, 1350], [0, 600, 1200]],
  [
    'an even row of single clicks but for its second',
    [0, 300, 600, 900, 1200],
    [0, 600, 900, 1200],
  ],
  ['a click in threes', [0, 120, 240], [0]],
])('tells the halves of %s apart', (_, times, counted) => {
  times.forEach((time, place) => {
    // Each click meets a new button, so a second half is refused and missing from the list. In the
    // even row 300 is dropped, as no pause came before the first click; 600 is past the 500 ms; at
    // 900 the pause of 300 is no shorter than the one before, so it counts.
    const cross = add(String(time));
    click(cross, (place % 3) + 1, time);
  });
  expect(clicked.mock.calls.flat().map(Number)).toEqual(counted);
});
