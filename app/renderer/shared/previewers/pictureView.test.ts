/*
 * Checks how the scale, in whole percents, and the shift of a picture follow from its size, the
 * room and the user's steps.
 */
import { expect, it } from 'vitest';
import { PictureView } from './pictureView';

function viewOf(width: number, height: number): PictureView {
  const view = new PictureView(400);
  view.setRoom({ width: 1080, height: 608 });
  view.show({ width, height });
  return view;
}

// The tighter side decides: 1080 / 4000 gives 27, and 608 / 4000 gives 15. Small pictures stay at
// 100, and the scale doesn't fall below 1.
it.each([
  [750, 500, 100],
  [4000, 1000, 27],
  [6000, 4000, 15],
  [4000, 4000, 15],
  [1000, 90_000, 1],
])('fits %i × %i at %i %%', (width, height, scale) => {
  expect(viewOf(width, height).scale).toBe(scale);
});

it('zooms within its bounds, and never the wrong way', () => {
  const scalesAfter = (view: PictureView, steps: number[]) =>
    steps.map((step) => (view.zoom(step), view.scale));
  expect(scalesAfter(viewOf(750, 500), [-50, -25, -25, 500])).toEqual([50, 25, 25, 400]);
  // At 15 the picture is already below 25, so zooming out must not lift it to that bound.
  expect(scalesAfter(viewOf(6000, 4000), [-25, 25, -25])).toEqual([15, 40, 15]);
});

it('keeps zoom and place when the picture comes in its full size', () => {
  const view = viewOf(750, 500);
  view.show({ width: 6000, height: 4000 });
  expect(view.scale).toBe(15);
  view.show({ width: 750, height: 500 });
  view.zoom(100);
  view.moveTo(40, -30);
  view.show({ width: 6000, height: 4000 });
  // 750 at 200 % is 1500 wide, and so is 6000 at 25 %.
  expect([(view.scale / 100) * 6000, view.shift]).toEqual([1500, { x: 40, y: -30 }]);
  view.reset();
  expect([view.scale, view.shift]).toEqual([15, { x: 0, y: 0 }]);
});

it('fits a turned picture as it would one that came so, unless the user has zoomed', () => {
  const view = viewOf(750, 500);
  const scales = [1, 2, 3].map(() => (view.turn(), view.scale));
  // Lying on its side the picture is 750 high, and 608 / 750 gives 81.
  expect(scales).toEqual([81, 100, 81]);
  const upright = viewOf(4000, 6000);
  expect([upright.scale, (upright.turn(), upright.scale)]).toEqual([10, 15]);
  view.reset();
  view.zoom(25);
  view.turn();
  // 100 + 25, not 81 + 25: the reset has also undone the three turns.
  expect(view.scale).toBe(125);
});
