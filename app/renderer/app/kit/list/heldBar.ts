import { nextTick, onMounted, ref, watch, type Ref } from 'vue';
import { isNearEnd } from './nearEnd';

/**
 * A scroll bar that is held at its end leads on through the pages that still come. If it got shorter
 * meanwhile, it would slip from the pointer: so until it is let go the list keeps its length, and these
 * pixels of its beginning are cut off.
 */
export function useHeldBar(
  scrollBox: Readonly<Ref<HTMLElement | null>>,
  totalHeight: () => number,
): Readonly<Ref<number>> {
  const cutOff = ref(0);
  let isHeld = false;

  function hold({ target, offsetX }: PointerEvent): void {
    const box = scrollBox.value!;
    if (target !== box || offsetX < box.clientWidth) return;
    isHeld = true;
    for (const end of ['pointerup', 'pointercancel', 'blur'] as const) {
      window.addEventListener(end, letGo, { capture: true });
    }
  }

  function letGo(): void {
    isHeld = false;
    for (const end of ['pointerup', 'pointercancel', 'blur'] as const) {
      window.removeEventListener(end, letGo, { capture: true });
    }
    const { value: pixels } = cutOff;
    cutOff.value = 0;
    void nextTick(() => {
      if (scrollBox.value) scrollBox.value.scrollTop += pixels;
    });
  }

  onMounted(() => scrollBox.value?.addEventListener('pointerdown', hold));
  // Before the growth is drawn.
  watch(totalHeight, (height, before) => {
    const box = scrollBox.value;
    if (height < before) cutOff.value = 0;
    else if (isHeld && box && isNearEnd(box)) cutOff.value += height - before;
  });
  return cutOff;
}
