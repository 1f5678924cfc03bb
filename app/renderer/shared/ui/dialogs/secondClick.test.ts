// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import './secondClick';

it('gives the second half of a double click to what the first has met alone', () => {
  const clicked = vi.fn();
  const add = (name: string) => {
    const button = document.createElement('button');
    button.innerHTML = '<i></i>';
    button.addEventListener('click', () => clicked(name));
    document.body.append(button);
    return button;
  };
  // `detail` is the browser's click count, from which `goesOn` tells whether a click follows the
  // one before.
  const click = (target: Element, detail: number) =>
    target.dispatchEvent(new MouseEvent('click', { detail, bubbles: true, cancelable: true }));

  const below = add('below');
  const tile = add('tile');
  click(tile, 1);
  click(add('opened'), 2);
  click(below, 2);
  // The new child still leads to the same button through `closest`, so this second click counts.
  tile.innerHTML = '<b></b>';
  click(tile.firstElementChild!, 2);
  // A count of 1 after a 2 starts afresh: `below` becomes the first click, and its own second one
  // passes.
  click(below, 1);
  click(below, 2);
  expect(clicked.mock.calls.flat()).toEqual(['tile', 'tile', 'below', 'below']);
});
