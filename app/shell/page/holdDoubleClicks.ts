/**
 * The first half of a double click may open or close a window. The second then reaches another one, but was
 * meant for nothing there. Runs in the page.
 */
export function holdDoubleClicks(): void {
  const LONGEST_PAUSE = 500;
  /** How far a hand at rest moves the pointer, in pixels. */
  const AT_REST = 4;
  const windows = new BroadcastChannel('clicks');
  let elsewhere = { time: -Infinity, x: 0, y: 0 };
  let isStray = false;
  windows.onmessage = ({ data }) => (elsewhere = data as typeof elsewhere);

  const follow = (event: MouseEvent): void => {
    const isByKeyboard = event.type === 'click' && event.detail === 0;
    if (isByKeyboard) return;
    const { screenX: x, screenY: y } = event;
    // The system's clock may have been set since a page began, and each counts from there.
    const time = Date.now() - performance.now() + event.timeStamp;
    if (event.type === 'pointerdown') {
      const way = Math.hypot(x - elsewhere.x, y - elsewhere.y);
      isStray = Math.abs(time - elsewhere.time) <= LONGEST_PAUSE && way <= AT_REST;
    }
    if (isStray) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (event.type === 'click') windows.postMessage({ time, x, y });
  };
  for (const type of [
    'pointerdown',
    'mousedown',
    'pointerup',
    'mouseup',
    'click',
    'dblclick',
  ] as const) {
    addEventListener(type, follow, true);
  }
}
