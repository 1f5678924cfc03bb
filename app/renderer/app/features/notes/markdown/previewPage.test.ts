// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { PreviewPage } from './previewPage';

type Run = (name: string, values: unknown[], longest: number, isWanted: () => boolean) => unknown;
/**
 * The mock factories below are moved above ordinary constants, so `run` has to be hoisted with
 * them.
 */
const run = vi.hoisted(() => vi.fn<Run>());

vi.mock('@shared/base/pageSetting', () => ({ pageSetting: () => '' }));
// Patience never runs out here: only finished drawings can make a block ready.
vi.mock('@shared/base/pause', () => ({ pause: () => new Promise(() => {}) }));
vi.mock('./endableWorker', () => ({
  EndableWorker: class {
    /**
     * `async` turns plain results into promises, since `show` calls `catch` on what it gets.
     */
    run = async (...order: Parameters<Run>) => run(...order);
  },
}));

const clicks = [
  ['click', 0],
  ['auxclick', 1],
] as const;

it.each([
  ['https://example.com/', 'https://example.com/'],
  ['//example.com/', '//example.com/'],
  ['javascript:alert(1)', undefined],
  ['/account', undefined],
  ['README.md', undefined],
])('a link to %s opens %s', (address, opened) => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  // A new document for each case, so that no listener of an earlier page opens the link again.
  const { content } = new PreviewPage(document.implementation.createHTMLDocument());
  content.innerHTML = `<a href="${address}">x</a>`;
  for (const [kind, button] of clicks) {
    const click = new MouseEvent(kind, { button, bubbles: true, cancelable: true });
    content.querySelector('a')!.dispatchEvent(click);
    // Else the browser would follow the link itself, as from a page of the client.
    expect(click.defaultPrevented).toBe(true);
  }
  expect(open.mock.calls).toEqual(opened ? clicks.map(() => [opened]) : []);
  open.mockRestore();
});

it('keeps what is shown until the new text has its formulas, and draws none that nobody sees', async () => {
  const page = new PreviewPage(document);
  const drawn: string[] = [];
  let finish = () => {};
  run.mockImplementation((name, [given]) => {
    if (name === 'blocks') {
      // Each word becomes a block with one formula: `abc d` gives a block for `abc`, one for `d`
      // and an empty last one.
      return String(given).replace(/\w+/g, '<p><i class="math">$&</i></p>|').split('|');
    }
    const [{ text }] = given as [{ text: string }];
    drawn.push(text);
    return new Promise((resolve) => (finish = () => resolve([{ markup: `${text}²` }])));
  });
  const isWanted = () => run.mock.lastCall![3]();
  const type = async (text: string, count: number) => {
    const shown = page.show(text);
    await vi.waitFor(() => expect(drawn).toHaveLength(count));
    // Wrapped, since an async function would wait for a bare promise, and this one ends only after
    // `finish`.
    return { shown };
  };
  for (const [text, before] of [
    ['a', ''],
    ['ab', 'a²'],
  ] as const) {
    // Each round draws one formula, so the lengths of `a` and `ab` are also the counts so far.
    const { shown } = await type(text, text.length);
    expect([page.content.textContent, isWanted()]).toEqual([before, true]);
    finish();
    await shown;
  }
  await type('abc', 3);
  finish();
  // The next key finds that paragraph as good as done.
  const { shown } = await type('abc d', 4);
  finish();
  await shown;
  expect([page.content.textContent, drawn]).toEqual(['abc²d²', ['a', 'ab', 'abc', 'd']]);

  await type('e', 5);
  // The page takes a missing `defaultView` for a frame that was removed, and wants nothing more
  // drawn.
  vi.spyOn(document, 'defaultView', 'get').mockReturnValue(null);
  expect(isWanted()).toBe(false);
});
