import { onBeforeUnmount, onDeactivated, onMounted, watch, type Ref } from 'vue';
import { wasKeyLast } from '../../gestures';
import { useClosingEscape } from './closeByEscape';
import { entryByKey } from './menuKeys';

/**
 * A menu that opens at its button, both inside `control`. Clicks elsewhere, Tab and Esc close it, and the
 * keyboard returns to the button. What it returns takes the control's keys: Down opens, arrows walk the entries.
 * `isShown`: a menu that nobody sees would still take Esc, and hold up questions, so it closes with its button.
 */
export function useDropMenu(
  control: Readonly<Ref<HTMLElement | null>>,
  isOpen: Ref<boolean>,
  isShown = () => true,
): (event: KeyboardEvent) => void {
  const close = () => (isOpen.value = false);
  useClosingEscape(() => isOpen.value, close);
  onDeactivated(close);
  watch(isShown, close);

  const closeFromOutside = ({ target }: Event) => {
    if (!(target instanceof Node) || !control.value?.contains(target)) close();
  };
  const clicks = ['click', 'contextmenu'];
  onMounted(() => {
    for (const name of clicks) document.addEventListener(name, closeFromOutside, true);
  });
  onBeforeUnmount(() => {
    for (const name of clicks) document.removeEventListener(name, closeFromOutside, true);
  });

  // At once, so that a dialog opened by the chosen entry gives the keyboard back to the button.
  watch(isOpen, returnKeyboard, { flush: 'sync' });
  function returnKeyboard(open: boolean): void {
    if (open || !control.value?.contains(document.activeElement)) return;
    control.value.querySelector('button')?.focus({ preventScroll: true });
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

  /** Tab has led to what lies behind the menu. */
  function closeWhenLeft(): void {
    if (!control.value?.contains(document.activeElement)) close();
  }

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
    if (event.key === 'Tab') setTimeout(closeWhenLeft);
    const entry = entryByKey(event.key, entries());
    if (!entry) return;
    entry.focus();
    event.preventDefault();
    event.stopPropagation();
  };
}
