/*
 * Checks with plain numbers where `startBounds` puts a window and how much of its size it keeps.
 * No browser is involved: the parent is a stub with the two methods that the function calls.
 */
import { expect, test } from 'vitest';
import type { ShellWindow, WindowOptions } from '../api';
import { startBounds } from './startBounds';

const workArea = { x: 100, y: 30, width: 1000, height: 700 };
const parent = {
  isVisible: () => true,
  getBounds: () => ({ x: 800, y: 400, width: 400, height: 300 }),
} as ShellWindow;

// For the second row the centre would be x = 800 + (400 - 300) / 2 = 850, but the free screen ends
// at 1100, so 1100 - 300 = 800 is left. For the third, y is 30 + 32 = 62.
test.each<[string, WindowOptions, [x: number, y: number]]>([
  ['in the middle of the free screen', { width: 500, height: 300 }, [350, 230]],
  [
    'over the middle of its parent, as far as it fits',
    { width: 300, height: 300, parent },
    [800, 400],
  ],
  ['with its title on the screen when it is too large', { width: 1200, height: 900 }, [100, 62]],
  ['where it is told to', { width: 500, height: 300, x: 1, y: 2 }, [1, 2]],
])('a window opens %s', (_name, options, [x, y]) => {
  expect(startBounds(options, workArea)).toMatchObject({ x, y });
});

// Without a frame nothing is taken off for a title, so a height of 694 is used in full.
test.each([
  [1920, 1040, 1200, 798],
  [1100, 750, 1100, 750],
  [1280, 694, 1200, 694],
  [880, 650, 880, 650],
])('a screen with %d × %d free has a window of %d × %d', (width, height, ...size) => {
  const options = { width: 1200, height: 798, frame: false };
  const bounds = startBounds(options, { x: 0, y: 26, width, height });
  expect([bounds.width, bounds.height]).toEqual(size);
  expect(bounds.y).toBeGreaterThanOrEqual(26);
});
