/*
 * Holds a tree of menu items whose entries are switched by id, and brings accelerators into one
 * comparable spelling.
 */
import type { Menu, MenuItem } from './api';

/** A menu whose entries can be switched on and off later. */
export class LiveMenu implements Menu {
  constructor(
    readonly items: readonly MenuItem[],
    private readonly changed: () => void = () => {},
  ) {}

  setEnabled(id: string, enabled: boolean): void {
    // Changes the given items themselves, at any depth and for every entry with this id; the
    // callback runs even if none matches.
    for (const item of flatten(this.items)) if (item.id === id) item.enabled = enabled;
    this.changed();
  }
}

export function flatten(items: readonly MenuItem[]): MenuItem[] {
  // Parents come before their children, and the items are the same objects, on which setEnabled
  // relies.
  return items.flatMap((item) => [item, ...flatten(item.submenu ?? [])]);
}

/** "CommandOrControl+Shift+Q" as the pages compare pressed keys: "ctrl+shift+q". */
export function pressedKeys(
  accelerator: string,
  platform: NodeJS.Platform = process.platform,
): string {
  const parts = accelerator.toLowerCase().split('+');
  const key = parts.pop()!;
  const command = platform === 'darwin' ? 'meta' : 'ctrl';
  const names: Record<string, string> = {
    commandorcontrol: command,
    cmdorctrl: command,
    control: 'ctrl',
    command: 'meta',
    cmd: 'meta',
    option: 'alt',
  };
  const modifiers = new Set(parts.map((part) => names[part] ?? part));
  // The fixed order makes "Shift+Ctrl+Q" and "Ctrl+Shift+Q" equal; modifiers other than these four
  // are dropped.
  const ordered = ['ctrl', 'meta', 'alt', 'shift'].filter((modifier) => modifiers.has(modifier));
  return [...ordered, key].join('+');
}
