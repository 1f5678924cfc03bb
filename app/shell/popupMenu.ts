/*
 * Translates menu items into plain entries, has `showMenu` draw them in the window's page, and
 * acts on the number that comes back. Only JSON goes into the page; the items and their click
 * handlers stay here.
 */
import { textFont } from '@base/textFont';
import type { MenuItem } from './api';
import type { ChromiumWindow } from './chromium/window';
import { callInPage } from './page/pageScript';
import { showMenu, type MenuEntry } from './page/showMenu';

const roleTexts: Record<NonNullable<MenuItem['role']>, string> = {
  undo: '撤销',
  redo: '重做',
  cut: '剪切',
  copy: '复制',
  paste: '粘贴',
  selectAll: '全选',
};

const editingCommands: Record<NonNullable<MenuItem['role']>, string> = {
  undo: 'Undo',
  redo: 'Redo',
  cut: 'Cut',
  copy: 'Copy',
  paste: 'Paste',
  selectAll: 'SelectAll',
};

/** Shows a context menu in the page of a window. */
export function popupMenu(
  items: MenuItem[],
  window: ChromiumWindow,
  position: { x: number; y: number },
): void {
  // Filtered once, before the entries are made: the choice is an index into this very list.
  const shown = items.filter((item) => item.visible !== false);
  const facts = [menuEntries(shown), position, textFont].map((fact) => JSON.stringify(fact));
  const chosen = "(choice) => __desktop.note({ kind: 'menu', choice })";
  window.chooseInPage(callInPage(showMenu, ...facts, chosen), (choice) => {
    const item = shown[choice];
    // The number comes from the page, so it is checked against the items again.
    if (!item || item.enabled === false) return;
    if (item.role) window.edit(editingCommands[item.role]);
    item.click?.();
  });
}

function menuEntries(items: MenuItem[]): MenuEntry[] {
  // Keeps one entry per item, separators too, or the indexes would shift. `CmdOrCtrl+C` is shown
  // as `Ctrl+C`.
  return items.map((item) => ({
    label: item.label ?? (item.role ? roleTexts[item.role] : ''),
    isSeparator: item.type === 'separator',
    enabled: item.enabled !== false,
    checked: item.checked ?? false,
    keys: item.accelerator?.replace(/CommandOrControl|CmdOrCtrl/, 'Ctrl') ?? '',
  }));
}
