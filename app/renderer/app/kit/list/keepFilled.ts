import { watch, type Ref } from 'vue';

/** Asks for more whenever the items have changed and don't fill their box, which can't be scrolled then. */
export function keepFilled(
  box: Readonly<Ref<HTMLElement | null>>,
  itemCount: () => number,
  loadMore: () => void,
): void {
  watch(
    itemCount,
    (count) => {
      // A page that is kept alive but hidden has no height.
      const { clientHeight = 0, scrollHeight = 0 } = box.value ?? {};
      if (count > 0 && clientHeight > 0 && scrollHeight <= clientHeight) loadMore();
    },
    { flush: 'post' },
  );
}
