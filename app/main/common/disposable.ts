export interface DisposableItem {
  dispose(): void;
}

/** Closes what it opened in one call: the latest first, each thing once. */
export class Disposable implements DisposableItem {
  private toDispose_: DisposableItem[] = [];

  register<Item extends DisposableItem>(item: Item): Item {
    this.toDispose_.push(item);
    return item;
  }

  dispose(): void {
    const items = this.toDispose_.reverse();
    this.toDispose_ = [];
    for (const item of items) item.dispose();
  }
}

export function toDisposable(...functions: (() => void)[]): DisposableItem {
  return {
    dispose: () => {
      for (const each of functions) each();
    },
  };
}

export function isDisposable(value: unknown): value is DisposableItem {
  const dispose = (value as DisposableItem | null | undefined)?.dispose;
  return typeof dispose === 'function' && dispose.length === 0;
}
