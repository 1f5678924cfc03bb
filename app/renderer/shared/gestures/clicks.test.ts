// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import './index';

/** What is pressed, what the browser gives the click to, how far the pointer went, and who hears of the click. */
it.each([
  ['a row that was moved meanwhile', '#row', '#list', 0, ['row', 'list', 'page']],
  ['a row that the pointer has left', '#row', '#list', 50, ['list', 'page']],
  ['one part of a button, then another', '#icon', '#button', 50, ['button', 'page']],
  ['a text that is selected beyond its edge', '#name', '#page', 50, []],
  ['a word of a text, then another', '#word', '#text', 50, ['text', 'page']],
  [
    'a check box, then its label',
    '#check',
    '#label',
    50,
    ['label', 'check', 'label', 'page', 'page'],
  ],
])('takes a click for %s', (_, pressed, target, way, heard) => {
  // Each target holds the pressed element, since the browser gives a click to what contains both
  // places. The label brings a second click on its check box, which is why label and page are
  // heard twice.
  document.body.innerHTML = `<div id="page">
    <div id="list"><p id="row"></p></div>
    <button id="button"><i id="icon"></i></button>
    <input id="name" /><div id="text" contenteditable="true"><b id="word"></b></div>
    <label id="label"><input id="check" type="checkbox" /></label>
  </div>`;
  const hearers: string[] = [];
  for (const element of document.querySelectorAll('[id]')) {
    element.addEventListener('click', () => hearers.push(element.id));
  }
  // The detail has to be 1, as a click with 0 passes unexamined. A way of 50 is beyond the 4
  // pixels of a hand at rest, while 0 sends the click back to what was pressed.
  const send = (type: string, place: string, clientX: number) =>
    document
      .querySelector(place)!
      .dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail: 1, clientX }));
  send('mousedown', pressed, 0);
  send('click', target, way);
  expect(hearers).toEqual(heard);
});

it('gives a click back also in an even row of quick ones', () => {
  document.body.innerHTML = '<div><button></button><button></button></div>';
  const [list, still, moved] = document.querySelectorAll('div, button');
  const clicked = vi.fn();
  moved!.addEventListener('click', clicked);
  const start = performance.now() - 600;
  const click = (pressed: Element, target: Element, detail: number) => {
    for (const [type, place] of [['mousedown', pressed] as const, ['click', target] as const]) {
      const event = new MouseEvent(type, { bubbles: true, detail });
      // The gesture code measures pauses by this stamp, so the clicks are set 300 ms apart without
      // waiting.
      Object.defineProperty(event, 'timeStamp', { value: start + 300 * (detail - 1) });
      place.dispatchEvent(event);
    }
  };
  click(still!, still!, 1);
  click(still!, still!, 2);
  // This comes 600 ms after the first click, beyond the 500 of a double click, so it counts as a
  // first one again and may meet another control. Press and click lie at the same point, so it
  // goes back to the button.
  click(moved!, list!, 3);
  expect(clicked).toHaveBeenCalledOnce();
});

it('presses a button once by a key that is held down', () => {
  document.body.innerHTML = '<button></button><input />';
  const isTaken = (place: string, repeat: boolean) => {
    // It doesn't bubble, yet the listener at the window hears it, as that one captures.
    // `dispatchEvent` answers false once the default is prevented.
    const event = new KeyboardEvent('keydown', { key: 'Enter', repeat, cancelable: true });
    return document.querySelector(place)!.dispatchEvent(event);
  };
  expect([isTaken('button', false), isTaken('button', true), isTaken('input', true)]).toEqual([
    true,
    false,
    true,
  ]);
});
