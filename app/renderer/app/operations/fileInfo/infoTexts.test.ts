// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { FileNode } from '@shared/model/fileNode';
import { isScattered, shortPath, sizeText, typeText } from './infoTexts';

/**
 * A dot in the name makes a file, otherwise the name becomes a folder key: "a.pdf" is a file, "a"
 * a folder.
 */
const nodeOf = (name: string) =>
  new FileNode(name.includes('.') ? { file_id: name, filename: name } : { dir_key: name });

// Extensions are compared without regard to case, and a folder beside a file counts as mixed
// types.
it.each([
  ['a.pdf', 'PDF 文件'],
  ['a.jpg b.JPG', 'JPG 图片文件'],
  ['a.jpg b.png', '多种类型'],
  ['a b.png', '多种类型'],
  ['a b', '文件目录'],
])('names the type of %s', (names, text) => {
  expect(typeText(names.split(' ').map(nodeOf))).toBe(text);
});

// A wide character counts as two: 34 of them make 68 and fit, while 33 and "abc" make 69 and are
// cut. What remains is a start of width 46 and an end of at most 20; the end here is 19, since
// another wide character would make 21.
it.each([
  ['文'.repeat(34), '文'.repeat(34)],
  [`${'文'.repeat(33)}abc`, `${'文'.repeat(23)}...${'文'.repeat(8)}abc`],
  ['a'.repeat(69), `${'a'.repeat(46)}...${'a'.repeat(20)}`],
])('shortens only a path that is too wide', (path, shown) => {
  expect(shortPath(path)).toBe(shown);
});

it('names no size that the service could not tell', () => {
  expect(sizeText([nodeOf('a')], 'failed')).toBe('-');
  expect(sizeText([nodeOf('a'), nodeOf('b.png')], 'failed')).toBe('-');
});

// Folder keys that differ only in case count as the same folder.
it.each([
  ['a A', false],
  ['a b', true],
])('knows whether items of the folders %s lie apart', (keys, isApart) => {
  const nodes = keys.split(' ').map((pdir_key) => new FileNode({ file_id: 'f', pdir_key }));
  expect(isScattered(nodes)).toBe(isApart);
});
