/** Where a selection rectangle lies, in the window and in the content of its scrolling box. */

export interface Point {
  x: number;
  y: number;
}

/** A rectangle by its sides, `x1` ≤ `x2` and `y1` ≤ `y2`. */
export interface Range {
  x1: number;
  x2: number;
  y1: number;
  y2: number;
}

export interface BandStart {
  /** The pressed point in the window. */
  press: Point;
  /** The box's scroll offsets at the press. */
  scroll: Point;
  /** The box in the window. */
  box: Range;
}

/** The rectangle as drawn: it moves with the content and never leaves the box. */
export function drawnBand(start: BandStart, pointer: Point, scroll: Point): Range {
  const { press, box } = start;
  const corner = {
    x: press.x - (scroll.x - start.scroll.x),
    y: press.y - (scroll.y - start.scroll.y),
  };
  const between = (value: number, low: number, high: number) =>
    Math.min(Math.max(value, low), high);
  const band = orderedRange(corner, pointer);
  return {
    x1: between(band.x1, box.x1, box.x2),
    x2: between(band.x2, box.x1, box.x2),
    y1: between(band.y1, box.y1, box.y2),
    y2: between(band.y2, box.y1, box.y2),
  };
}

/**
 * The part of the content that the band covers. Not cut at the right and the bottom, so a pointer
 * below the box reaches the items below the visible part.
 */
export function coveredRange(start: BandStart, pointer: Point, scroll: Point): Range {
  const { press, box } = start;
  return orderedRange(
    { x: press.x - box.x1 + start.scroll.x, y: press.y - box.y1 + start.scroll.y },
    {
      x: Math.max(pointer.x - box.x1, 0) + scroll.x,
      y: Math.max(pointer.y - box.y1, 0) + scroll.y,
    },
  );
}

/** Touching counts. */
export function rangesMeet(first: Range, second: Range): boolean {
  return (
    first.x1 <= second.x2 && first.x2 >= second.x1 && first.y1 <= second.y2 && first.y2 >= second.y1
  );
}

export function rangeHolds(range: Range, point: Point): boolean {
  return rangesMeet(range, { x1: point.x, x2: point.x, y1: point.y, y2: point.y });
}

function orderedRange(first: Point, second: Point): Range {
  return {
    x1: Math.min(first.x, second.x),
    x2: Math.max(first.x, second.x),
    y1: Math.min(first.y, second.y),
    y2: Math.max(first.y, second.y),
  };
}
