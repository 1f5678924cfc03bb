import { nextTick, onBeforeUnmount, onMounted, type Ref } from 'vue';
import { onceArrived } from './comeByItself';
import { topLayer } from './topLayer';

/**
 * Takes the keyboard for something that opens over the page, unless a field in it already has it,
 * and returns it to where it was. `first` finds what gets it; without one it is the box itself, as
 * when what had the keyboard goes away.
 */
export function useBorrowedKeyboard(box: Readonly<Ref<HTMLElement | null>>, first?: string): void {
  const focusedBefore = document.activeElement;
  const keepKeyboard = async () => {
    await nextTick();
    if (document.activeElement === document.body) box.value?.focus({ preventScroll: true });
  };
  /**
   * Past a framed page Tab leads round to the window's first control, and no key tells of it here. Something
   * behind the box may also take the keyboard while the user presses a key for what has it here.
   */
  function comeBack({ target, relatedTarget: holder }: FocusEvent): void {
    if (!box.value || topLayer() !== box.value) return;
    const place = box.value.compareDocumentPosition(target as Node);
    if (!(place & Node.DOCUMENT_POSITION_PRECEDING)) return;
    const isTaken = holder instanceof HTMLElement && box.value.contains(holder);
    const receiver = isTaken && !holder.matches('iframe') ? holder : box.value;
    receiver.focus({ preventScroll: true });
  }
  onMounted(() => {
    document.addEventListener('focusin', comeBack);
    box.value?.addEventListener('focusout', (event) => event.relatedTarget ?? void keepKeyboard());
    onceArrived(box.value, takeKeyboard);
  });
  function takeKeyboard(): void {
    if (!box.value || box.value.contains(document.activeElement)) return;
    const receiver = first && box.value.querySelector<HTMLElement>(first);
    (receiver || box.value).focus({ preventScroll: true });
  }
  onBeforeUnmount(async () => {
    document.removeEventListener('focusin', comeBack);
    // It may never have come here, or has been taken on.
    const isElsewhere =
      document.activeElement !== document.body && !box.value?.contains(document.activeElement);
    if (isElsewhere) return;
    if (focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
    await nextTick();
    // What had it is gone from the dialog below, and the page behind that one is not to get it.
    if (document.activeElement === document.body) topLayer()?.focus({ preventScroll: true });
  });
}
