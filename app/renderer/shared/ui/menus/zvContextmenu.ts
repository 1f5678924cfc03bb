import { mountAtPageEnd } from '../dialogs/mountAtPageEnd';
import type { MenuEntry, Position } from './menuEntry';
import { followMenu } from './openMenus';
import ContextMenu from './ZvContextmenu.vue';

export interface ContextmenuOptions {
  items: MenuEntry[];
  /** In window coordinates. */
  position: Position;
  itemClick?: (method: string, entry: MenuEntry) => void;
  /** Called once when this menu goes away, for whatever reason. */
  hide?: () => void;
}

let closeOpenMenu: (() => void) | undefined;

/** The window's context menu; at most one is open. */
export const zvContextmenu = {
  show(options: ContextmenuOptions): void {
    if (!options.items) throw new Error('menu items undefined');
    zvContextmenu.hide();
    if (options.items.length === 0) return;

    const focusedBefore = document.activeElement;
    const remove = mountAtPageEnd(ContextMenu, {
      items: options.items,
      position: options.position,
      onItemClick: (method: string, entry: MenuEntry) => {
        // First, so that a dialog opened by the caller gives it back to the right place.
        returnKeyboard();
        try {
          options.itemClick?.(method, entry);
        } finally {
          close();
        }
      },
      onClose: () => close(),
    });
    const returnKeyboard = () => {
      const hasKeyboard = document.activeElement?.closest('.zv-contextmenu');
      if (hasKeyboard && focusedBefore instanceof HTMLElement) {
        focusedBefore.focus({ preventScroll: true });
      }
    };
    const close = () => {
      if (closeOpenMenu !== close) return;
      closeOpenMenu = undefined;
      removeEventListener('resize', close);
      forget();
      returnKeyboard();
      options.hide?.();
      remove();
    };
    // What it belongs to moves away from it.
    addEventListener('resize', close);
    const forget = followMenu(close, (place) => place.closest('.zv-contextmenu') !== null);
    closeOpenMenu = close;
  },

  hide(): void {
    closeOpenMenu?.();
  },
};
