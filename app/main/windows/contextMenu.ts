import type { ContextMenuParams, MenuItem, Menus, ShellWindow } from '@shell/api';

const separator: MenuItem = { type: 'separator' };
const copy: MenuItem = { label: '复制', role: 'copy', accelerator: 'CommandOrControl+C' };
const selectAll: MenuItem = { label: '全选', role: 'selectAll' };

/** The right click on selected text. Fields get their menu from the shell, in every window. */
export function installContextMenu(window: ShellWindow, menus: Menus): void {
  window.on('context-menu', (params) => {
    const items = itemsFor(params);
    if (items.length > 0) menus.popup(items, window, { x: params.x, y: params.y });
  });
}

function itemsFor({ isEditable, selectionText }: ContextMenuParams): MenuItem[] {
  if (isEditable) return [];
  if (selectionText.trim() !== '') return [copy, separator, selectAll];
  return [];
}
