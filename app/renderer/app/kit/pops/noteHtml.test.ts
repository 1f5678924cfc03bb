/*
 * Runs the note cleaner in a real browser page and checks the markup that comes back. Each test
 * hands stored HTML to one helper, which evaluates the cleaner in the page and resolves to a
 * string, so the expectations are about serialised markup and not about elements.
 */
import { join } from 'node:path';
import { moduleInBrowser } from '@tests/moduleInBrowser';
import { expect, it } from 'vitest';

// Cleaning markup is only as good as the parser below it, so the real one is asked.
const page = moduleInBrowser('notes', join(import.meta.dirname, 'noteHtml.ts'));
/**
 * JSON.stringify makes the note a string literal, so its quotes and backslashes survive being put
 * into the evaluated code.
 */
const noteHtml = (stored: string) =>
  page().evaluate<string>(`notes.noteHtml(${JSON.stringify(stored)})`);

it('turns both stored forms of check boxes into marks', async () => {
  const html = await noteHtml(
    '<img class=&quot;checkbox_check&quot;><p><input type="checkbox" checked="true">预算表</p>' +
      '<p><input type="checkbox"/>合同</p>',
  );
  // Either order of the two attributes will do.
  expect(html).toMatch(/<img alt="" (checked="" class="checkbox"|class="checkbox" checked="")>/);
  expect(html).toContain('<ul data-checked="true"><li>预算表</li></ul>');
  expect(html).toContain('<ul data-checked="false"><li>合同</li></ul>');
});

it.each([
  '<img src="x" onerror="alert(1)">',
  '<a href="javascript:alert(1)">x</a>',
  '<script>alert(1)</script>',
  '<iframe src="https://example.com"></iframe>',
  '<p style="position:fixed;inset:0;background:url(https://example.com)">x</p>',
  '<svg><a xlink:href="javascript:alert(1)">x</a></svg>',
  '<math><mtext><style><img src onerror=alert(1)></style></mtext></math>',
])('keeps nothing dangerous of %s', async (stored) => {
  expect(await noteHtml(stored)).not.toMatch(/alert|script|iframe|example|fixed|onerror/);
});

it("keeps the editor's classes and none of the window's", async () => {
  const html = await noteHtml('<p class="zv-mask ql-align-center"><b class="zv-dialog">x</b></p>');
  // The comparison is exact: an element left without classes must lose the attribute, not keep an
  // empty one.
  expect(html).toBe('<p class="ql-align-center"><b>x</b></p>');
});

it('keeps what a note looks like, and opens its links outside', async () => {
  const stored = '<p style="color: red"><b>周会</b> <a href="https://zyvo.example/">链接</a></p>';
  const html = await noteHtml(stored);
  expect(html).toMatch(/<p style="color: red"><b>周会<\/b> <a .*href="https:\/\/zyvo.example\/"/);
  expect(html).toContain('target="_blank"');
  expect(html).toContain('rel="noopener noreferrer"');
});

it.each([
  ['www.example.com/a?b', 'http://www.example.com/a?b'],
  ['example.com:8080', 'http://example.com:8080'],
  ['//example.com', '//example.com'],
  ['tel:10086', 'tel:10086'],
])('keeps the address of a link to %s', async (stored, kept) => {
  expect(await noteHtml(`<a href="${stored}">x</a>`)).toContain(` href="${kept}"`);
});
