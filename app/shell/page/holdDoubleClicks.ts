/**
 * The first half of a double click may open or close a window. The second then reaches another one, but was
 * meant for nothing there. Runs in the page.
 */
export function holdDoubleClicks(): void {
  const LONGEST_PAUSE = 500;
  /** How far a hand at rest moves the pointer, in pixels. */
  const AT_REST = 4;
  let own: string | undefined;
  let isStray = false;

  /** A cookie, as all windows know it at once: those that have only just come up, and those that are busy. */
  const goesOn = (time: number, x: number, y: number): boolean => {
    const last = /\blastClick=([^;]*)/.exec(document.cookie)?.[1];
    if (!last || last === own) return false;
    const [lastTime, lastX, lastY] = last.split('/').map(Number) as [number, number, number];
    return (
      Math.abs(time - lastTime) <= LONGEST_PAUSE && Math.hypot(x - lastX, y - lastY) <= AT_REST
    );
  };
  const follow = (event: MouseEvent): void => {
    const isByKeyboard = event.type === 'click' && event.detail === 0;
    if (isByKeyboard) return;
    const { screenX: x, screenY: y } = event;
    // The system's clock may have been set since a page began, and each counts from there.
    const time = Date.now() - performance.now() + event.timeStamp;
    if (event.type === 'pointerdown') isStray = goesOn(time, x, y);
    if (isStray) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (event.type === 'click') {
      own = [time, x, y].join('/');
      document.cookie = `lastClick=${own}; path=/; max-age=60; samesite=strict`;
    }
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
