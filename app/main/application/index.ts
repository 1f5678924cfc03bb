/** The application object: menus, tray, main window, modal web pages, and every way out. */
export { parseJsApi } from './jsApi';
export { ZyvoApp } from './zyvoApp';
