import { watch } from 'vue';
import { TEXTS } from '../../gestures';
import { holdQuestion } from '../dialogs/comeByItself';
import { topLayer } from '../dialogs/topLayer';

interface OpenMenu {
  /** The dialog or previewer over which it has opened. */
  layer: Element | undefined;
  close: () => void;
}

const menus = new Set<OpenMenu>();

/**
 * Until it is taken back, Esc closes this menu wherever the keyboard is, and means nothing else. What comes by itself
 * waits meanwhile: it would lie below the menu.
 */
export function closeByEscape(close: () => void): () => void {
  const menu = { layer: topLayer(), close };
  menus.add(menu);
  const release = holdQuestion(menu);
  return () => {
    menus.delete(menu);
    release();
  };
}

/** The same for a menu of a component. */
export function useClosingEscape(isOpen: () => boolean, close: () => void): void {
  watch(isOpen, (open, _, onCleanup) => open && onCleanup(closeByEscape(close)), { flush: 'sync' });
}

function press(event: KeyboardEvent): void {
  if (event.key !== 'Escape' || event.isComposing) return;
  const layer = topLayer();
  const menu = [...menus].findLast((each) => each.layer === layer);
  // A name that is typed in a menu is given up first.
  const isNaming =
    event.target instanceof Element && event.target.matches(`.zv-menu :is(${TEXTS})`);
  if (!menu || isNaming) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  menu.close();
}

// Before all others, but for `gestures`, which is loaded first.
globalThis.addEventListener?.('keydown', press, true);
