// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import './secondClick';

it('gives the second half of a double click to what the first could have met alone', () => {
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
  expect(clicked.mock.calls.splice(0).flat()).toEqual(['tile', 'tile', 'header', 'header']);

  const cross = add('cross');
  const below = vi
    .spyOn(document, 'elementsFromPoint')
    .mockReturnValue([cross, tile, document.body]);
  click(cross, 1);
  cross.remove();
  click(tile, 2);
  click(header, 3);
  below.mockRestore();
  expect(clicked.mock.calls.flat()).toEqual(['cross', 'header']);
});
