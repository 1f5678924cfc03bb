import { ref } from 'vue';

const isHolding = ref(false);

/** Whether the hand holds something over the page: an item or file that is dragged, or a rectangle that is drawn. */
export const holds = () => isHolding.value;
/** From now on, until the button is let go. */
export const startHold = () => void (isHolding.value = true);

/**
 * The system may keep a release to itself, as when the window is put away meanwhile. But while something is dragged the
 * mouse tells nothing, and a button that is down stands in all that it tells: so its next word settles it.
 */
export const isButtonDown = ({ buttons }: MouseEvent) => (buttons & 1) > 0;

export function followHold(event: MouseEvent): void {
  if (event.type === 'dragenter') return startHold();
  const goesOn = event.type === 'dragleave' ? event.relatedTarget : isButtonDown(event);
  // Not before the drop has been taken.
  if (isHolding.value && (event.type === 'drop' || !goesOn)) {
    setTimeout(() => (isHolding.value = false));
  }
}
