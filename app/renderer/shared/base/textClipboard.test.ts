// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { textClipboard } from './textClipboard';

it('copies a text that comes late only if nothing else was copied since', async () => {
  const copied: string[] = [];
  vi.spyOn(textClipboard, 'copy').mockImplementation((text) => {
    window.dispatchEvent(new Event('copy'));
    return copied.push(text) > 0;
  });
  let comes = (_text: string) => {};
  const late = () => textClipboard.copyOnceKnown(new Promise((resolve) => (comes = resolve)));
  const first = late();
  const letFirstCome = comes;
  const second = late();
  letFirstCome('first');
  comes('second');
  expect([await first, await second]).toEqual([undefined, true]);
  const third = late();
  textClipboard.copy('fourth');
  comes('third');
  expect([await third, copied]).toEqual([undefined, ['second', 'fourth']]);
});
