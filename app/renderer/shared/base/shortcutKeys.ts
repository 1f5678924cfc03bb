import hotkeys from 'hotkeys-js';
import { bridge } from '../bridge';

/** Keyboard shortcuts by scope: those of the shown view and those of "all" work. */
class ShortcutKeys {
  /** The key that goes with shortcuts on this system. */
  readonly CmdOrCtrl = bridge()?.platform === 'darwin' ? 'command' : 'ctrl';

  private readonly scopes = new Set<string>();

  constructor() {
    // Selecting all text of the page is never what the user means.
    this.define(`${this.CmdOrCtrl}+a`, 'all', (event) => event.preventDefault());
  }

  /** Not called while the user types into a field. */
  define(keys: string, scope: string, callback: (event: KeyboardEvent) => void): void {
    this.scopes.add(scope);
    hotkeys(keys, scope, callback);
  }

  enter(scope: string): void {
    hotkeys.setScope(scope);
    console.log(`HOTKEYS ENTER ${scope}`);
  }

  /** Without a scope: in all of them. */
  unbind(keys: string, scope?: string): void {
    for (const each of scope ? [scope] : this.scopes) hotkeys.unbind(keys, each);
  }
}

export const shortcutKeys = new ShortcutKeys();
