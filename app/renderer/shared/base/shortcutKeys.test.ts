// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { fakeBridge } from '@bridge/fake';

window.ZyvoJSBridge = fakeBridge({ platform: 'linux' }).bridge;
/**
 * Loaded only once the bridge is set: the module reads the platform while it loads, and a static
 * import would run first. On 'linux' the key becomes 'ctrl', as `press` sends it.
 */
const { shortcutKeys } = await import('./shortcutKeys');

function press(key: string): KeyboardEvent {
  const options = { key, keyCode: key.toUpperCase().charCodeAt(0), bubbles: true };
  const event = new KeyboardEvent('keydown', { ...options, ctrlKey: true, cancelable: true });
  document.dispatchEvent(event);
  document.dispatchEvent(new KeyboardEvent('keyup', options));
  return event;
}

it('serves the entered scope, until the keys are let go in every scope', () => {
  const copied = vi.fn();
  for (const scope of ['disk', 'doc']) {
    shortcutKeys.define(`${shortcutKeys.CmdOrCtrl}+c`, scope, () => copied(scope));
  }
  shortcutKeys.enter('disk');
  press('c');
  shortcutKeys.unbind(`${shortcutKeys.CmdOrCtrl}+c`);
  press('c');
  shortcutKeys.enter('doc');
  press('c');
  // One call from three presses: the last, in 'doc', shows that unbinding without a scope reached
  // beyond the entered one.
  expect(copied.mock.calls).toEqual([['disk']]);
  expect(press('a').defaultPrevented).toBe(true);
});
