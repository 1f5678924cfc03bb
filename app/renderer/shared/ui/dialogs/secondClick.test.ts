// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import './secondClick';

it('keeps the second half of a double click from what the first has opened, and from nothing else', () => {
  const clicked = vi.fn();
  const add = (name: string) => {
    const button = document.createElement('button');
    button.innerHTML = '<i></i>';
    button.addEventListener('click', () => clicked(name));
    document.body.append(button);
    return button;
  };
  const click = (target: Element, detail: number) =>
    target.dispatchEvent(new MouseEvent('click', { detail, bubbles: true, cancelable: true }));

  const tile = add('tile');
  click(tile, 1);
  const header = add('header');
  click(header, 2);
  tile.innerHTML = '<b></b>';
  click(tile.firstElementChild!, 2);
  click(header, 1);
  click(header, 2);
  expect(clicked.mock.calls.flat()).toEqual(['tile', 'tile', 'header', 'header']);
});
