// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { PreviewPage } from './previewPage';

vi.mock('@shared/base/pageSetting', () => ({ pageSetting: () => '' }));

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
