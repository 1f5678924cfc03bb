import { nextTick, onBeforeUnmount, onMounted } from 'vue';
import { topLayer } from '@shared/ui';

interface Receiver {
  isActive: () => boolean;
  focus: () => void;
}

const receivers = new Set<Receiver>();

/**
 * The keyboard goes to the items where nothing else on the page has it: after the start, a closed dialog
 * or a click on nothing in particular with the next key, and at once when what had it goes away.
 * `focus` gives it to the items. What is returned passes on a key that only they understand.
 */
export function useUnclaimedKeys(
  isActive: () => boolean,
  focus: () => void,
): (event: KeyboardEvent) => void {
  const receiver = { isActive, focus };

  function passOn(event: KeyboardEvent): void {
    const { key, ctrlKey, shiftKey, altKey, metaKey } = event;
    const modifiers = { ctrlKey, shiftKey, altKey, metaKey };
    // It doesn't bubble: the page's shortcuts hear the original.
    const copy = new KeyboardEvent('keydown', { key, ...modifiers, cancelable: true });
    focus();
    if (document.activeElement?.dispatchEvent(copy) === false) event.preventDefault();
  }
  function takeUnclaimed(event: KeyboardEvent): void {
    const isUnclaimed = event.target === document.body && event.key !== 'Tab';
    if ((isUnclaimed || walksFromButton(event)) && isActive()) passOn(event);
  }
  onMounted(() => {
    receivers.add(receiver);
    document.addEventListener('keydown', takeUnclaimed);
  });
  onBeforeUnmount(() => {
    receivers.delete(receiver);
    document.removeEventListener('keydown', takeUnclaimed);
  });
  return passOn;
}

/**
 * Up and Down mean nothing to most buttons; from the navigation, the toolbar or a column's head they lead
 * past all others to the items.
 */
function walksFromButton({ key, target, defaultPrevented }: KeyboardEvent): boolean {
  const walks = (key === 'ArrowDown' || key === 'ArrowUp') && !defaultPrevented;
  return walks && !topLayer() && (target as Element).matches('button:not([aria-haspopup])');
}

/** A button that goes away with the selection, or a list with the group that was opened in it. */
async function replaceLost({ target, relatedTarget }: FocusEvent): Promise<void> {
  if (relatedTarget) return;
  await nextTick();
  const isGone = !(target as Element).checkVisibility?.();
  if (!isGone || document.activeElement !== document.body) return;
  [...receivers].find(({ isActive }) => isActive())?.focus();
}
document.addEventListener('focusout', (event) => void replaceLost(event));
