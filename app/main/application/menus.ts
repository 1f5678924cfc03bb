/*
 * Builds the entries of the application menu and the tray menu as plain data. A caller hands in
 * its callbacks and the facts that shape the menus, and gets a new array that nothing here keeps.
 * Version and debug mode are read while building, so a change of either needs a new menu; the
 * platform is compared at the click.
 */
import type { MenuItem } from '@shell/api';

/**
 * The functions are taken off the object and passed on bare, so an implementation must not rely on
 * `this`.
 */
export interface MenuActions {
  checkForUpdate(): void;
  switchAccount(): void;
  quit(): void;
  showMainWindow(): void;
  openDevTools(): void;
  closeMainWindow(): void;
  hideMainWindow(): void;
  minimizeMainWindow(): void;
}

export interface MenuFacts {
  version: string;
  devMode: boolean;
  platform: NodeJS.Platform;
}

/**
 * One object stands in several places of both menus; changing it would change them all.
 */
const separator: MenuItem = { type: 'separator' };

export function applicationMenu(actions: MenuActions, facts: MenuFacts): MenuItem[] {
  // The entries for both kinds of system are in the menu, and the wrapper drops a click on the
  // wrong one: Alt+F4 does nothing on darwin.
  const onMac = (run: () => void) => () => {
    if (facts.platform === 'darwin') run();
  };
  const elsewhere = (run: () => void) => () => {
    if (facts.platform !== 'darwin') run();
  };
  // Entries nobody sees, there to tie a shortcut to its action.
  const hidden = (id: string, label: string, accelerator: string, click: () => void): MenuItem => ({
    id,
    label,
    accelerator,
    click,
    visible: false,
  });
  const menu: MenuItem[] = [
    {
      label: 'Zyvo',
      submenu: [
        { label: `版本 ${facts.version}`, enabled: false },
        { label: '检查更新', click: actions.checkForUpdate },
        separator,
        { label: '切换账号', click: actions.switchAccount },
        { id: 'quit', label: '退出', accelerator: 'CommandOrControl+Q', click: actions.quit },
        hidden('showHideMac', '隐藏', 'CommandOrControl+W', onMac(actions.closeMainWindow)),
        hidden('showHideWindows', '隐藏', 'Alt+F4', elsewhere(actions.hideMainWindow)),
        hidden('minimumMac', '最小化', 'CommandOrControl+M', onMac(actions.minimizeMainWindow)),
      ],
    },
    {
      label: 'Edit',
      submenu: [
        { label: 'Undo', accelerator: 'CmdOrCtrl+Z', role: 'undo' },
        { label: 'Redo', accelerator: 'Shift+CmdOrCtrl+Z', role: 'redo' },
        separator,
        { label: 'Cut', accelerator: 'CmdOrCtrl+X', role: 'cut' },
        { label: 'Copy', accelerator: 'CmdOrCtrl+C', role: 'copy' },
        { label: 'Paste', accelerator: 'CmdOrCtrl+V', role: 'paste' },
        { label: 'Select All', accelerator: 'CmdOrCtrl+A', role: 'selectAll' },
      ],
    },
  ];
  if (facts.devMode) menu.push(debugItem('Debug', actions));
  return menu;
}

export function trayMenu(actions: MenuActions, facts: MenuFacts): MenuItem[] {
  // The tests find the first entry by its id `focus`, so the id has to stay.
  const menu: MenuItem[] = [
    { id: 'focus', label: '显示主界面', click: actions.showMainWindow },
    separator,
    { label: `当前版本 ${facts.version}`, enabled: false },
    { label: '检查更新', click: actions.checkForUpdate },
    separator,
    { label: '切换账号', click: actions.switchAccount },
    { id: 'quit', label: '退出', click: actions.quit },
  ];
  if (facts.devMode) menu.push(separator, debugItem('debug', actions));
  return menu;
}

function debugItem(label: string, actions: MenuActions): MenuItem {
  return { label, accelerator: 'CommandOrControl+P', click: actions.openDevTools };
}
