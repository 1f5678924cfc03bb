import type { MenuItem } from './api';

/** What the right click offers in a text field of any window. */
export const textFieldMenu: MenuItem[] = [
  { role: 'undo' },
  { type: 'separator' },
  { role: 'cut', accelerator: 'CommandOrControl+X' },
  { role: 'copy', accelerator: 'CommandOrControl+C' },
  { role: 'paste', accelerator: 'CommandOrControl+V' },
  { type: 'separator' },
  { role: 'selectAll' },
];
