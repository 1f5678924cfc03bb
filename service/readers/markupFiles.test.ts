/*
 * Checks that unfinished pages share one limit of disk space, and which of them gives way.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, it, onTestFinished } from 'vitest';
import { MarkupFiles } from './markupFiles';

it('ends the page that nobody reads when all of them keep too much of the disk', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'markup-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const files = new MarkupFiles(folder, 100);
  const make = (content: string) =>
    files.made(async (path): Promise<undefined> => void (await writeFile(path, content)));
  const unread = await make('a'.repeat(60));
  // Together 60 and 50 bytes make 110, more than the 100 allowed. Adding this page therefore ends
  // the first, whose reading has not begun.
  const read = await make('b'.repeat(50));
  await expect(text(unread)).rejects.toMatchObject({ code: 'ERR_STREAM_PREMATURE_CLOSE' });
  expect(await text(read)).toBe('b'.repeat(50));
});
