import { onBeforeUnmount, onMounted, type Ref } from 'vue';

/** How far a cover's outline reaches. */
const OUTLINE = 4;

/** Keeps a fixed element over a place in a list, and within the list, while that scrolls and changes. */
export function useCover(place: Ref<HTMLElement | null>, cover: Ref<HTMLElement | null>): void {
  let frame = 0;

  function follow(): void {
    if (place.value && cover.value) lay(cover.value, place.value);
    frame = requestAnimationFrame(follow);
  }

  onMounted(follow);
  onBeforeUnmount(() => cancelAnimationFrame(frame));
}

function lay(cover: HTMLElement, place: HTMLElement): void {
  const { left, top, bottom, width, height } = place.getBoundingClientRect();
  const list = place.closest('[role="listbox"]')?.getBoundingClientRect();
  const above = Math.max(-OUTLINE, (list?.top ?? 0) - top);
  const below = Math.max(-OUTLINE, bottom - (list?.bottom ?? innerHeight));
  Object.assign(cover.style, {
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
    clipPath: `inset(${above}px -${OUTLINE}px ${below}px)`,
  });
}
