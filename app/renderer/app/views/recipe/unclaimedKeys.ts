import { onBeforeUnmount, onMounted } from 'vue';

/**
 * Keys that nothing on the page has taken are for the items: after the start, a closed dialog or a
 * click on nothing in particular. `focus` gives the keyboard to the items.
 */
export function useUnclaimedKeys(isActive: () => boolean, focus: () => void): void {
  function passOn(event: KeyboardEvent): void {
    if (event.target !== document.body || event.key === 'Tab' || !isActive()) return;
    const { key, ctrlKey, shiftKey, altKey, metaKey } = event;
    const modifiers = { ctrlKey, shiftKey, altKey, metaKey };
    // It doesn't bubble: the page's shortcuts hear the original.
    const copy = new KeyboardEvent('keydown', { key, ...modifiers, cancelable: true });
    focus();
    if (document.activeElement?.dispatchEvent(copy) === false) event.preventDefault();
  }
  onMounted(() => document.addEventListener('keydown', passOn));
  onBeforeUnmount(() => document.removeEventListener('keydown', passOn));
}
