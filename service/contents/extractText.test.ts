import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { extractText, wordsOf } from './extractText';

it('reads the start of a long text, though that ends within a character', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'texts-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'long');
  writeFileSync(path, '云'.repeat(400_000));
  expect(await extractText(path)).toBe('云'.repeat(333_333));
});

it('gets past a flood of tags that are never closed', () => {
  const xml = `<w:t xml:space="preserve">a &amp; b</w:t></w:p>${'<t '.repeat(1_000_000)}`;
  expect(wordsOf(xml)).toBe('a & b\n');
});
