/*
 * Gives a tray that shows nothing: its menu is live, but clicks never arrive.
 */
import type { MenuItem, Tray } from './api';
import { LiveMenu } from './menus';

export function openTray(_name: string, _icon: string, _tooltip: string, items: MenuItem[]): Tray {
  return { menu: new LiveMenu(items), onClick: () => () => {}, destroy: () => {} };
}
