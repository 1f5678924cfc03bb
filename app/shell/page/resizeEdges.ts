/*
 * Lays eight unseen strips along the edges and corners of the page and turns a drag on one of them
 * into `bounds` notes, from which the shell learns the window's wanted place and size. `__desktop`
 * must exist by the time this is called. What a drag needs lives in the handler of its
 * `pointerdown`, so nothing carries over to the next.
 */
import type { PageNote } from './desktop';

/** Lets the edges of a window without frame resize it. Runs in the page. */
export function resizeEdges(minimum: { width: number; height: number }): void {
  const shell = (window as unknown as { __desktop: { note(note: PageNote): void } }).__desktop;
  const host = document.createElement('div');
  const root = host.attachShadow({ mode: 'closed' });
  root.innerHTML = `<style>
    i { position: fixed; z-index: 2147483646; touch-action: none; }
    [data-x='0'] { left: 6px; right: 6px; } [data-x='-1'] { left: 0; width: 5px; } [data-x='1'] { right: 0; width: 3px; }
    [data-y='0'] { top: 6px; bottom: 6px; } [data-y='-1'] { top: 0; height: 4px; } [data-y='1'] { bottom: 0; height: 4px; }
  </style>`;
  // Keys are `x,y`: -1 is left or top, 1 is right or bottom, and 0 leaves that direction alone.
  const cursors: Record<string, string> = {
    ...{ '-1,-1': 'nwse', '1,1': 'nwse', '1,-1': 'nesw', '-1,1': 'nesw' },
    ...{ '0,-1': 'ns', '0,1': 'ns', '-1,0': 'ew', '1,0': 'ew' },
  };
  for (const [side, cursor] of Object.entries(cursors)) {
    const [x, y] = side.split(',').map(Number) as [number, number];
    const edge = document.createElement('i');
    Object.assign(edge.dataset, { x, y });
    edge.style.cursor = `${cursor}-resize`;
    edge.onpointerdown = (event) => {
      // Every step is reckoned from this start, so skipped moves add no error. Positions are those
      // of the screen, as the window itself may move under the pointer.
      const start = { x: screenX, y: screenY, width: outerWidth, height: outerHeight };
      const from = { x: event.screenX, y: event.screenY };
      let waiting = false;
      // Keeps the moves coming when the pointer leaves the narrow strip.
      edge.setPointerCapture(event.pointerId);
      edge.onpointermove = (move) => {
        // At most one note per frame.
        if (waiting) return;
        waiting = true;
        requestAnimationFrame(() => (waiting = false));
        const width = Math.max(minimum.width, start.width + x * (move.screenX - from.x));
        const height = Math.max(minimum.height, start.height + y * (move.screenY - from.y));
        // The opposite edge stays put. At the left edge, with x 100, width 400 and the pointer 50
        // to the right, the width becomes 350 and x 150; a minimum of 380 gives x 120. The right
        // edge remains at 500.
        shell.note({
          kind: 'bounds',
          x: x < 0 ? start.x + start.width - width : start.x,
          y: y < 0 ? start.y + start.height - height : start.y,
          width,
          height,
        });
      };
    };
    edge.onlostpointercapture = () => (edge.onpointermove = null);
    root.append(edge);
  }
  // Waits for the parsed document, as the script may run before there is a root element.
  addEventListener('DOMContentLoaded', () => document.documentElement.append(host));
}
