import hotkeys from 'hotkeys-js';
import { bridge } from '../../shared/bridge';

/** Keyboard shortcuts by scope: those of the shown view and those of "all" work. */
class ShortcutKeys {
  /** The key that goes with shortcuts on this system. */
  readonly CmdOrCtrl = bridge()?.platform === 'darwin' ? 'command' : 'ctrl';

  constructor() {
    // Selecting all text of the page is never what the user means.
    this.define(`${this.CmdOrCtrl}+a`, 'all', (event) => event.preventDefault());
  }

  /** Not called while the user types into a field. */
  define(keys: string, scope: string, callback: (event: KeyboardEvent) => void): void {
    hotkeys(keys, scope, callback);
  }

  enter(scope: string): void {
    hotkeys.setScope(scope);
    console.log(`HOTKEYS ENTER ${scope}`);
  }

  unbind(keys: string, scope?: string): void {
    if (scope) hotkeys.unbind(keys, scope);
    else hotkeys.unbind(keys);
  }
}

export const shortcutKeys = new ShortcutKeys();
