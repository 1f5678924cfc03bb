// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import type { FolderListing } from './folderListing';
import { openDialogPage } from './openDialogPage';

/**
 * Stands for the shell on both ways: `send` records what the page tells it, and `show` is the
 * listener that the page registers, called here to deliver listings.
 */
const send = vi.fn();
let show: (event: unknown, listing: FolderListing) => void;

/**
 * Runs the script of the finished page, with `desktop` passed as a parameter where the real page
 * has a global. The calls are cleared at the end, so that a test doesn't see the request for the
 * start folder.
 */
function build(kind: 'file' | 'folder'): void {
  const options = { kind, multiple: true };
  const page = openDialogPage({ options, places: [], start: '/home' });
  const desktop = { send, on: (_: string, listener: typeof show) => (show = listener) };
  const [, script] = /<script>(.*)<\/script>/s.exec(page)!;
  new Function('desktop', script!)(desktop);
  const entry = (name: string) => ({ name, path: name, isFolder: name === 'folder', size: '' });
  const entries = ['folder', 'a', 'b', 'c', 'd'].map(entry);
  show({}, { path: '/home', parents: [], entries });
  send.mockClear();
}

// Nothing is current at first, so the first Down lands on row 0, the folder, which a file dialog
// can't choose; the second reaches `a`. In the next case the range starts at `b`, grows to `d` and
// shrinks to `c`.
it.each([
  ['one', 'Down Down', ['a']],
  ['a range that grows and shrinks again', 'Down Down Down +Down +Down +Up', ['b', 'c']],
  ['all from one on', 'Down Down Down +End', ['b', 'c', 'd']],
  ['all up to one, but not the folder', 'End Up +Home', ['a', 'b', 'c']],
  ['everything', '^a', ['a', 'b', 'c', 'd']],
])('chooses %s by keyboard', (_, keys, chosen) => {
  build('file');
  for (const each of [...keys.split(' '), 'Enter']) {
    const name = each.replace(/^[+^]/, '').replace(/^(Down|Up)$/, 'Arrow$1');
    const [shiftKey, ctrlKey] = [each.startsWith('+'), each.startsWith('^')];
    dispatchEvent(new KeyboardEvent('keydown', { key: name, shiftKey, ctrlKey }));
  }
  expect(send.mock.calls).toEqual([['shell:answer', chosen]]);
});

it('makes a folder in the shown one, and by the main button also chooses it', () => {
  build('folder');
  const click = (selector: string) => document.querySelector<HTMLElement>(selector)!.click();
  const field = document.querySelector('input')!;
  const list = (path: string, problem?: string) =>
    show({}, { path, problem, parents: [], entries: [] });
  click('#make');
  field.value = 'Trip';
  // Enter only makes the folder, so its listing is shown and not answered.
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  list('/home/Trip');
  click('#make');
  // Refused in the page itself: no `shell:make` is sent for it.
  field.value = 'a/b';
  click('#choose');
  expect(document.querySelector('output')!.textContent).toContain('/');
  field.value = 'CON';
  click('#choose');
  // The refusal ends the wait for that path but leaves the field open for another name.
  list('/home/Trip', 'refused');
  field.value = 'Day 1';
  click('#choose');
  list('/home/Trip/Day 1');
  expect(send.mock.calls).toEqual([
    ['shell:make', '/home/Trip'],
    ['shell:make', '/home/Trip/CON'],
    ['shell:make', '/home/Trip/Day 1'],
    ['shell:answer', ['/home/Trip/Day 1']],
  ]);
});
