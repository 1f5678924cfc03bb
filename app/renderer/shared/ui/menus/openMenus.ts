import { watch } from 'vue';
import { keepKeys, TEXTS, wasKeyLast } from '../../gestures';
import { holdQuestion } from '../dialogs/comeByItself';
import { topLayer } from '../dialogs/topLayer';

interface OpenMenu {
  /** The dialog or previewer over which it has opened. */
  layer: Element | undefined;
  close: () => void;
  holds: (place: Element) => boolean;
}

const menus = new Set<OpenMenu>();

/**
 * Until it is taken back, this menu closes when the user presses anything outside it or leaves it by Tab, and by Esc
 * wherever the keyboard is, which then means nothing else. What comes by itself waits meanwhile: it would lie below
 * the menu.
 */
export function followMenu(close: () => void, holds: OpenMenu['holds']): () => void {
  const menu = { layer: topLayer(), close, holds };
  menus.add(menu);
  const release = holdQuestion(menu);
  return () => {
    menus.delete(menu);
    release();
  };
}

/** The same for a menu of a component. */
export function useOpenMenu(isOpen: () => boolean, ...menu: Parameters<typeof followMenu>): void {
  watch(isOpen, (open, _, onCleanup) => open && onCleanup(followMenu(...menu)), { flush: 'sync' });
}

keepKeys(({ key, isComposing, target }) => {
  if (key !== 'Escape' || isComposing) return false;
  const layer = topLayer();
  const menu = [...menus].findLast((each) => each.layer === layer);
  // A name that is typed in a menu is given up first.
  const isNaming = target instanceof Element && target.matches(`.zv-menu :is(${TEXTS})`);
  if (!menu || isNaming) return false;
  menu.close();
  return true;
});

function closeFromOutside({ type, target }: Event): void {
  if (type === 'focusin' && !wasKeyLast('Tab')) return;
  for (const { holds, close } of [...menus]) {
    if (!(target instanceof Element) || !holds(target)) close();
  }
}

for (const type of ['mousedown', 'focusin']) {
  globalThis.addEventListener?.(type, closeFromOutside, true);
}
// Of a press in a framed page the window hears only that the keyboard goes there.
globalThis.addEventListener?.('blur', (event) => document.hasFocus() && closeFromOutside(event));
