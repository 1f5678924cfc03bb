// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { PreviewPage } from './previewPage';

type Run = (name: string, values: unknown[], longest: number, isWanted: () => boolean) => unknown;
const run = vi.hoisted(() => vi.fn<Run>());

vi.mock('@shared/base/pageSetting', () => ({ pageSetting: () => '' }));
vi.mock('./endableWorker', () => ({
  EndableWorker: class {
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
  const formulas: ((markup: string) => void)[] = [];
  run.mockImplementation((name, [text]) =>
    name === 'blocks'
      ? [`<p>${String(text)} <span class="math">x</span></p>`]
      : new Promise((resolve) => formulas.push((markup) => resolve([{ markup }]))),
  );
  const isWanted = () => run.mock.lastCall![3]();
  for (const [index, text] of ['a', 'ab'].entries()) {
    const before = page.content.textContent;
    const shown = page.show(text);
    await vi.waitFor(() => expect(formulas).toHaveLength(index + 1));
    expect([page.content.textContent, isWanted()]).toEqual([before, true]);
    formulas[index]!(`${text}²`);
    await shown;
    expect(page.content.textContent).toBe(`${text} ${text}²`);
  }
  void page.show('abc');
  await vi.waitFor(() => expect(formulas).toHaveLength(3));
  vi.spyOn(document, 'defaultView', 'get').mockReturnValue(null);
  expect(isWanted()).toBe(false);
});
