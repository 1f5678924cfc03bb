let changed: (() => void) | undefined;
const tellChange = () => changed?.();

/** The page in full screen, and back. */
export const fullscreen = {
  launch(element: Element = document.body): void {
    element.requestFullscreen().catch((error: unknown) => console.warn(error));
  },

  exit(): void {
    if (fullscreen.element())
      document.exitFullscreen().catch((error: unknown) => console.warn(error));
  },

  support: (): boolean => Boolean(document.fullscreenEnabled),

  element: (): Element | null => document.fullscreenElement ?? null,

  /** The handler takes the place of the one before. */
  change(handler: () => void): void {
    changed = handler;
    document.addEventListener('fullscreenchange', tellChange);
  },
};
