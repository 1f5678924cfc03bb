/*
 * Checks which picture a `PictureList` shows after it was built, grown or shortened. A list is
 * compared as one string, so order and place are checked together. Pictures are made anew for each
 * call, so they can only match by id.
 */
import { expect, it } from 'vitest';
import { FileNode } from '@shared/model/fileNode';
import { PictureList } from './pictureList';

const pictures = (ids: string) => [...ids].map((id) => new FileNode({ file_id: id }));
const picture = (id: string) => pictures(id)[0]!;

/** The picture on show in capitals. */
function shown({ fileNodes, curIndex }: PictureList): string {
  const ids = fileNodes.map((node) => node.getId());
  return ids.map((id, index) => (index === curIndex ? id.toUpperCase() : id)).join('');
}

// Deleting the shown 'b' keeps index 1, where 'c' now stands; deleting the shown 'c' cuts index 2
// back to 1, which is 'b'.
it.each([
  ['b', 'b', 'aC'],
  ['c', 'c', 'aB'],
  ['b', 'a', 'Bc'],
  ['b', 'c', 'aB'],
  ['b', 'x', 'aBc'],
])('showing %s, deleting %s leaves %s', (first, deleted, expected) => {
  const list = new PictureList(picture(first), pictures('abc'));
  list.remove(picture(deleted));
  expect(shown(list)).toBe(expected);
});

it('adds later pages by id, and never again what was deleted', () => {
  const list = new PictureList(picture('a'), pictures('abc'));
  list.remove(picture('a'));
  list.add(pictures('bcde'));
  // Only 'f' is new here: 'a' stays known after its deletion, and the order of the held ones does
  // not change.
  list.add(pictures('aedcbf'));
  expect(shown(list)).toBe('Bcdef');
});

it('shows the clicked picture also when its source lacks it', () => {
  expect(shown(new PictureList(picture('x'), pictures('ab')))).toBe('Xab');
});
