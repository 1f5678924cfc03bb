// @vitest-environment happy-dom
import { expect, it } from 'vitest';
import { moveAmongTiles } from './tileKeys';

/** Rows of three tiles, each 100 px high, of which three rows are in view. */
function showTiles(count: number, scrollTop: number): HTMLButtonElement[] {
  const box = document.createElement('div');
  const grid = document.createElement('div');
  // There is no real layout in the test's DOM, so the sizes and positions that the key handler
  // relies on are given by hand.
  box.getBoundingClientRect = () => new DOMRect(0, 0, 300, 300);
  const tiles = Array.from({ length: count }, (_, place) => {
    const tile = document.createElement('button');
    const top = Math.floor(place / 3) * 100;
    // `offsetTop` ignores scrolling and serves to count the columns, while the rectangle below
    // moves with `scrollTop`.
    Object.defineProperty(tile, 'offsetTop', { value: top });
    tile.getBoundingClientRect = () => new DOMRect(0, top - scrollTop, 100, 100);
    return tile;
  });
  grid.append(...tiles);
  grid.addEventListener('keydown', moveAmongTiles);
  box.append(grid);
  document.body.replaceChildren(box);
  return tiles;
}

// From tile 1, ArrowDown gives 1 + 3 = 4. Scrolled by 510, tile 15 lies at 500 - 510 = -10 and
// still counts as the first in view. Tile 28 lies at 900, outside the 300 px box, so ArrowUp
// starts from tile 0.
it.each([
  ['ArrowDown', 'to the tile below', 1, 0, 4],
  ['ArrowUp', 'nowhere from the first row', 1, 0, 1],
  ['ArrowRight', 'to what the user has scrolled to', 1, 510, 15],
  ['ArrowUp', 'to what the user has scrolled to', 28, 0, 0],
  ['End', 'to the end from anywhere', 1, 510, 29],
])('%s leads %s', (key, _, from, scrollTop, to) => {
  const tiles = showTiles(30, scrollTop);
  tiles[from]!.focus();
  tiles[from]!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  expect(tiles.indexOf(document.activeElement as HTMLButtonElement)).toBe(to);
});
