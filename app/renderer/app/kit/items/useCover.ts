import { onBeforeUnmount, onMounted, type Ref } from 'vue';
import { findScrollArea } from '../directives/findScrollArea';

/** How far a cover's outline reaches. */
const OUTLINE = 4;

/**
 * Keeps a fixed element over a place in an item of a list, and within the list, while that scrolls and
 * changes. The item comes into view first.
 */
export function useCover(place: Ref<HTMLElement | null>, cover: Ref<HTMLElement | null>): void {
  let list: HTMLElement | undefined;
  let frame = 0;

  function follow(): void {
    if (place.value && cover.value) lay(cover.value, place.value, list);
    frame = requestAnimationFrame(follow);
  }

  /** The browser hands the wheel to what holds an element, not to what lies below it. */
  const scrollList = ({ deltaY }: WheelEvent) => list?.scrollBy({ top: deltaY });

  onMounted(() => {
    list = place.value ? findScrollArea(place.value) : undefined;
    place.value?.closest('[role="option"]')?.scrollIntoView({ block: 'nearest' });
    cover.value?.addEventListener('wheel', scrollList, { passive: true });
    follow();
  });
  onBeforeUnmount(() => cancelAnimationFrame(frame));
}

function lay(cover: HTMLElement, place: HTMLElement, list?: HTMLElement): void {
  const { left, top, bottom, width, height } = place.getBoundingClientRect();
  const visible = list?.getBoundingClientRect();
  const above = Math.max(-OUTLINE, (visible?.top ?? 0) - top);
  const below = Math.max(-OUTLINE, bottom - (visible?.bottom ?? innerHeight));
  Object.assign(cover.style, {
    left: `${left}px`,
    top: `${top}px`,
    width: `${width}px`,
    height: `${height}px`,
    clipPath: `inset(${above}px -${OUTLINE}px ${below}px)`,
  });
}
