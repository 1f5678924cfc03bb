import { onBeforeUnmount, onMounted } from 'vue';
import { topLayer } from '../ui/dialogs/topLayer';

export interface PreviewerKeys {
  /** Escape or Backspace was pressed and released. */
  close(): void;
  /** Any other key was released. */
  release?(key: string): void;
}

const closingKeys = ['Escape', 'Backspace'];

/**
 * The keys of the previewer in `box`, which is or holds an element marked `aria-modal`. They count
 * only while no other previewer or dialog lies over it, and never in a text field or an open menu.
 * The page beneath hears none of them.
 */
export function usePreviewerKeys(box: () => Element | null | undefined, keys: PreviewerKeys): void {
  // A key that went down elsewhere, and closed a dialog there, comes up here.
  const pressedHere = new Set<string>();

  function press(event: KeyboardEvent): void {
    pressedHere.delete(event.key);
    const modal = topLayer();
    if (!modal || !box()?.contains(modal)) return;
    const target = event.target instanceof Element ? event.target : document.body;
    if (!modal.contains(target)) {
      event.stopPropagation();
      modal.focus({ preventScroll: true });
    }
    if (!isTaken(target)) pressedHere.add(event.key);
  }

  function keepFromPage(event: KeyboardEvent): void {
    if (event.target instanceof Node && box()?.contains(event.target)) event.stopPropagation();
  }

  function release({ key }: { key: string }): void {
    if (!pressedHere.delete(key)) return;
    if (closingKeys.includes(key)) keys.close();
    else keys.release?.(key);
  }

  /** A framed page of the service that has the keyboard passes the closing keys on. */
  function hearFrame({ source, data }: MessageEvent): void {
    const modal = topLayer();
    if (!modal || !box()?.contains(modal)) return;
    if (source !== modal.querySelector('iframe')?.contentWindow) return;
    // The second is what a page says that stands in for one which could not be fetched.
    if (data === 'zyvo:previewer:close' || data?.action === 'close') keys.close();
    // The page got the keyboard between the two halves of a key press.
    const released = closingKeys.find((key) => data === `zyvo:previewer:keyup:${key}`);
    if (released) release({ key: released });
  }

  const mounted = new AbortController();
  onMounted(() => {
    const { signal } = mounted;
    window.addEventListener('keydown', press, { capture: true, signal });
    window.addEventListener('keyup', release, { capture: true, signal });
    window.addEventListener('message', hearFrame, { signal });
    document.body.addEventListener('keydown', keepFromPage, { signal });
  });
  onBeforeUnmount(() => mounted.abort());
}

function isTaken(target: Element): boolean {
  const field = 'input:not([type="checkbox"]), textarea, [contenteditable="true"]';
  return target.closest(`${field}, [role="menu"], [aria-haspopup][aria-expanded="true"]`) !== null;
}
