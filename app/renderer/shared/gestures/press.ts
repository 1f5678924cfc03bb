/** A button of the mouse that goes down, with the click that may follow. */
export interface Press {
  event: MouseEvent;
  /** What had the keyboard until then. */
  leaves: Element | null;
  /** A menu was open, and goes. */
  closesMenu: boolean;
  /** All that it was for has been done. */
  isOver: boolean;
}

let latest: Press | undefined;
/** Or a key. */
let latestDown: Event | undefined;

export function followPress(event: Event): void {
  if (event.type === 'mousedown' || event.type === 'keydown') latestDown = event;
  if (event.type !== 'mousedown') return;
  const menus = [...document.querySelectorAll('[role="menu"]')];
  latest = {
    event: event as MouseEvent,
    leaves: document.activeElement,
    closesMenu: menus.some((menu) => menu.checkVisibility()),
    isOver: false,
  };
}

/** By the mouse. */
export function latestPress(): Press | undefined {
  return latest;
}

/** As by a rectangle: the click that the browser still makes of the latest press means nothing. */
export function endPress(): void {
  if (latest) latest.isOver = true;
}

/** Answers whether the user has pressed anything since now; a click that is under way doesn't count. */
export function followPresses(): () => boolean {
  const down = latestDown;
  return () => down !== latestDown;
}

/**
 * Whether what comes now was asked for by keyboard, or by that key: a menu then begins on its first entry. The
 * browser's own `:focus-visible` still holds after Esc, when the mouse opens the next menu.
 */
export function wasKeyLast(key?: string): boolean {
  const { type, key: last } = (latestDown ?? {}) as Partial<KeyboardEvent>;
  return type !== 'mousedown' && (!key || key === last);
}
