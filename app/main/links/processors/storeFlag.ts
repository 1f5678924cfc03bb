import type { RenderStore, RenderStoreState } from '@main/windows';

export type StoreMirror = Pick<RenderStore, 'on' | 'off'>;

/** Something that becomes true in the main window's store once, and counts as true ever after. */
export class StoreFlag {
  private readonly seen: Promise<void>;

  constructor(
    store: StoreMirror,
    isSet: (state: Partial<RenderStoreState>) => boolean | undefined,
    onSet: () => void = () => {},
  ) {
    this.seen = new Promise((resolve) => {
      const look = (state: RenderStoreState): void => {
        if (!isSet(state)) return;
        store.off('storeUpdated', look);
        onSet();
        resolve();
      };
      store.on('storeUpdated', look);
    });
  }

  /** Those who wait are released in the order in which they came. */
  wait(): Promise<void> {
    return this.seen;
  }
}
