import { bridge } from '@shared/bridge';

/** Tells the main process a part of the window's state, such as `{ userInfo: { loaded: true } }`. */
export function updateMainStore(slice: Record<string, Record<string, unknown>>): void {
  bridge().emit('zv:updateStore', slice);
}
