const PAUSE = 500;

/**
 * Whoever is led away by what others have done goes on typing for a moment. These keys were for what was there
 * before, and reach nothing until the user pauses.
 */
export function dropKeysUntilPause(): void {
  const end = new AbortController();
  let pause: ReturnType<typeof setTimeout>;
  const awaitPause = () => {
    clearTimeout(pause);
    pause = setTimeout(() => end.abort(), PAUSE);
  };
  const drop = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    awaitPause();
  };
  window.addEventListener('keydown', drop, { capture: true, signal: end.signal });
  awaitPause();
}
