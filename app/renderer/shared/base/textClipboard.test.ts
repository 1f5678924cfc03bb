// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { watchClipboard } from './testClipboard';
import { textClipboard } from './textClipboard';

it('copies a text that comes late only if nothing else was copied since', async () => {
  const copied = watchClipboard();
  let comes = (_text: string) => {};
  const late = () => textClipboard.copyOnceKnown(new Promise((resolve) => (comes = resolve)));
  const first = late();
  // The next call of `late` puts another resolver into `comes`, so the first has to be kept.
  const letFirstCome = comes;
  const second = late();
  letFirstCome('first');
  comes('second');
  // The second wish has raised the count before the first text came, so the first write rejects
  // and its text is not recorded.
  expect([await first, await second]).toEqual([undefined, true]);
  const third = late();
  textClipboard.copy('fourth');
  comes('third');
  expect([await third, copied]).toEqual([undefined, ['second', 'fourth']]);
});
