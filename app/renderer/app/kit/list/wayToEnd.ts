import { onBeforeUnmount, watch } from 'vue';

/**
 * End leads to the end of the whole list, also while its pages still come: until the user lets go of
 * the held key or, after a short press, does anything else. Answers what the keyboard is to call.
 */
export function useWayToEnd(
  itemCount: () => number,
  hasLoadDone: () => boolean,
  loadAll: () => Promise<boolean>,
): (event: KeyboardEvent, goOn: () => void) => void {
  let way: { goOn: () => void; over: AbortController } | undefined;

  function stop(): void {
    way?.over.abort();
    way = undefined;
  }

  onBeforeUnmount(stop);
  watch(
    itemCount,
    () => {
      way?.goOn();
      if (hasLoadDone()) stop();
    },
    { flush: 'post' },
  );

  return (event, goOn) => {
    stop();
    if (hasLoadDone()) return;
    const over = new AbortController();
    way = { goOn, over };
    // All at once comes in far longer pages than one after the other.
    if (!event.repeat) void loadAll().then((isWhole) => isWhole || way?.over !== over || stop());
    const others = ['keydown', 'pointerdown', 'wheel'];
    for (const end of event.repeat ? [...others, 'keyup'] : others) {
      window.addEventListener(end, stop, { capture: true, signal: over.signal });
    }
  };
}
