import type { ContextMenuParams, MenuItem, Menus, ShellWindow } from '@shell/api';

const separator: MenuItem = { type: 'separator' };
const undo: MenuItem = { label: '撤销', role: 'undo' };
const copy: MenuItem = { label: '复制', role: 'copy', accelerator: 'CommandOrControl+C' };
const paste: MenuItem = { label: '粘贴', role: 'paste', accelerator: 'CommandOrControl+V' };
const selectAll: MenuItem = { label: '全选', role: 'selectAll' };

/** The right click in text: what can be done with a field or a selection. */
export function installContextMenu(window: ShellWindow, menus: Menus): void {
  window.on('context-menu', (params) => {
    const items = itemsFor(params);
    if (items.length > 0) menus.popup(items, window, { x: params.x, y: params.y });
  });
}

function itemsFor({ isEditable, selectionText }: ContextMenuParams): MenuItem[] {
  if (isEditable) return [undo, separator, copy, paste, separator, selectAll];
  if (selectionText.trim() !== '') return [copy, separator, selectAll];
  return [];
}
