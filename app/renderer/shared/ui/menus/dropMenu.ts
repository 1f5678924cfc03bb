import { onDeactivated, watch, type Ref } from 'vue';
import { wasKeyLast } from '../../gestures';
import { entryByKey } from './menuKeys';
import { useOpenMenu } from './openMenus';

/**
 * A menu that opens at its button, both inside `control`. Presses elsewhere, Tab and Esc close it, and the
 * keyboard returns to the button. What it returns takes the control's keys: Down opens, arrows walk the entries.
 * `isShown`: a menu that nobody sees would still take Esc, and hold up questions, so it closes with its button.
 */
export function useDropMenu(
  control: Readonly<Ref<HTMLElement | null>>,
  isOpen: Ref<boolean>,
  isShown = () => true,
): (event: KeyboardEvent) => void {
  const close = () => (isOpen.value = false);
  const holds = (place: Element | null) => control.value?.contains(place) ?? false;
  useOpenMenu(() => isOpen.value, close, holds);
  onDeactivated(close);
  watch(isShown, close);

  // At once, so that a dialog opened by the chosen entry gives the keyboard back to the button.
  watch(isOpen, returnKeyboard, { flush: 'sync' });
  function returnKeyboard(open: boolean): void {
    if (open || !holds(document.activeElement)) return;
    control.value!.querySelector('button')?.focus({ preventScroll: true });
  }

  const entries = () =>
    [...(control.value?.querySelectorAll<HTMLElement>('.zv-menu-item') ?? [])].filter(
      (each) => !each.closest('.zv-submenu'),
    );
  // Opened by keyboard, it stands on its first entry.
  watch(
    isOpen,
    (open) => {
      if (open && wasKeyLast()) entries()[0]?.focus();
    },
    { flush: 'post' },
  );

  /** By its own click, which may be refused. */
  function openByKey(event: KeyboardEvent): void {
    const button = (event.target as Element).closest<HTMLElement>('[aria-haspopup]');
    if (event.key !== 'ArrowDown' || !button) return;
    button.click();
    event.preventDefault();
    event.stopPropagation();
  }

  return (event) => {
    if (!isOpen.value) return openByKey(event);
    const entry = entryByKey(event.key, entries());
    if (!entry) return;
    entry.focus();
    event.preventDefault();
    event.stopPropagation();
  };
}
