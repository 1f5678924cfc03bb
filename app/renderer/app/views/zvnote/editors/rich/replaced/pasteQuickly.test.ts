/*
 * Replaces a picture and a word by 99 lines in one change, then undoes it, and compares the whole
 * contents both times.
 */
import { join } from 'node:path';
import { moduleInBrowser } from '@tests/moduleInBrowser';
import { expect, it } from 'vitest';

const page = moduleInBrowser('editor', join(import.meta.dirname, '../createQuill.ts'), {
  globals: { ZyvoJSBridge: { env: { settings: {} } } },
});

it('puts a long text in the place of all that was selected, a picture at its start too', async () => {
  // Enough lines to pass the 50 from which they go in together.
  const text = Array.from({ length: 99 }, (_, number) => `line ${number}`).join('\n');
  const written = await page().evaluate<unknown[]>(`{
    const quill = editor.createQuill(document.createElement('div'), {});
    quill.setContents([{ insert: { picture: 'http://a.test/b' } }, { insert: 'old\\n' }]);
    quill.updateContents([{ insert: ${JSON.stringify(text)} }, { delete: 4 }], 'user');
    const pasted = quill.getContents().ops;
    quill.history.undo();
    [pasted, quill.getContents().ops];
  }`);
  expect(written).toEqual([
    [{ insert: `${text}\n` }],
    [{ insert: { picture: 'http://a.test/b' } }, { insert: 'old\n' }],
  ]);
});
