import type { ZyvoJSBridge } from '@bridge';

/**
 * The window's road to the main process. Looked up at every call, so that a page without the
 * desktop shell, and a test, can put their own in its place.
 */
export function bridge(): ZyvoJSBridge {
  return window.ZyvoJSBridge;
}
