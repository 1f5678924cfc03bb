import { expect, it } from 'vitest';
import { wordsOf } from './extractText';

it('gets past a flood of tags that are never closed', () => {
  const xml = `<w:t xml:space="preserve">a &amp; b</w:t></w:p>${'<t '.repeat(1_000_000)}`;
  expect(wordsOf(xml)).toBe('a & b\n');
});
