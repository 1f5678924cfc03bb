// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { PreviewPage } from './previewPage';

vi.mock('@shared/base/pageSetting', () => ({ pageSetting: () => '' }));

it.each([
  ['https://example.com/', true],
  ['//example.com/', true],
  ['javascript:alert(1)', false],
  ['/account', false],
])('opens a link to %s: %s', (address, isOpened) => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  const { content } = new PreviewPage(document.implementation.createHTMLDocument());
  content.innerHTML = `<a href="${address}">x</a>`;
  content.querySelector('a')!.click();
  expect(open.mock.calls).toEqual(isOpened ? [[address]] : []);
  open.mockRestore();
});
