import { EventEmitter } from 'node:events';

export interface RenderStoreState {
  /** The main window has loaded the signed-in user's information. */
  userInfo: { loaded?: boolean; /** For the independent password. */ isAsked?: boolean };
  /** The main window's transfers are set up and the saved ones restored. */
  manager?: { ready?: boolean };
}

/** The main process's mirror of a few facts of the main window's store. Emits "storeUpdated". */
export class RenderStore extends EventEmitter {
  store: RenderStoreState = { userInfo: { loaded: false } };

  /** Signed in, with the independent password given where there is one. */
  get isUserIn(): boolean {
    return Boolean(this.store.userInfo.loaded);
  }

  /** Nobody has given the independent password yet. */
  get isLocked(): boolean {
    return !this.isUserIn && Boolean(this.store.userInfo.isAsked);
  }

  /** A field of the slice replaces the old field whole. */
  update(slice: Partial<RenderStoreState>): void {
    this.store = { ...this.store, ...slice };
    this.emit('storeUpdated', this.store);
  }
}
