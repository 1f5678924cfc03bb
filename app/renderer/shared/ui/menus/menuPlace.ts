import type { MenuEntry, Position } from './menuEntry';

export interface MenuPlace {
  left: number;
  top: number;
  /** No room for the sub-menus on the right. */
  reversed: boolean;
}

const MENU_WIDTH = 180;
const ENTRY_HEIGHT = 30;

/** Keeps a menu inside the window, reckoned before it is drawn. */
export function placeMenu(
  items: MenuEntry[],
  { x, y }: Position,
  window: { width: number; height: number },
): MenuPlace {
  const height = items.length * ENTRY_HEIGHT + 12;
  return {
    left: x + MENU_WIDTH > window.width ? window.width - MENU_WIDTH - 8 : x,
    top: y + height > window.height ? window.height - height - 20 : y,
    reversed: MENU_WIDTH * depthOf(items) + x > window.width,
  };
}

function depthOf(items: MenuEntry[]): number {
  return (
    1 + Math.max(0, ...items.map(({ secItems }) => (secItems?.length ? depthOf(secItems) : 0)))
  );
}
