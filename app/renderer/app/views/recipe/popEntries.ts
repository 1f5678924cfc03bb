import { commonToolbarItems, type ItemEntry } from './menuEntries';

/** The toolbar of a note that is open in a pop. */
export const notePopToolbar: ItemEntry[] = [
  { name: '编辑', icon: 'edit', method: 'edit' },
  ...commonToolbarItems.slice(1),
];
