/*
 * Returns a usable tray at once and connects it to the desktop's panel in the background. Once the
 * connection stands, menu changes go out to the panel and its clicks come back to the listeners.
 * If it fails, the tray stays usable but unshown.
 */
import type { Disposer, MenuItem, Tray } from '../api';
import { LiveMenu } from '../menus';
import type { TrayOnBus } from './trayOnBus';

/** A tray icon whenever the desktop has a place for them; else nothing is shown. */
export function openTray(name: string, icon: string, tooltip: string, items: MenuItem[]): Tray {
  return new DesktopTray(name, icon, tooltip, items);
}

class DesktopTray implements Tray {
  readonly menu: LiveMenu;
  private readonly listeners = new Set<() => void>();
  private shown?: TrayOnBus;
  private isDestroyed = false;

  constructor(name: string, icon: string, tooltip: string, items: MenuItem[]) {
    this.menu = new LiveMenu(items, () => this.shown?.menuChanged());
    if (!process.env.DBUS_SESSION_BUS_ADDRESS) return;
    const clicked = (): void => this.listeners.forEach((listener) => listener());
    void import('./trayOnBus')
      .then(({ showTray }) => showTray({ name, icon, tooltip, items, clicked }))
      .then((shown) => {
        // The tray may have been destroyed while the connection was still being made; the icon
        // that arrives late is then taken away here.
        if (this.isDestroyed) shown.remove();
        else this.shown = shown;
      })
      .catch(() => {});
  }

  get isShown(): boolean {
    return this.shown?.isShown ?? false;
  }

  onClick(listener: () => void): Disposer {
    // A new function for each call, so that a listener added twice is called twice and each
    // disposer removes only its own entry.
    const entry = (): void => listener();
    this.listeners.add(entry);
    return () => this.listeners.delete(entry);
  }

  destroy(): void {
    this.isDestroyed = true;
    this.listeners.clear();
    this.shown?.remove();
    this.shown = undefined;
  }
}
