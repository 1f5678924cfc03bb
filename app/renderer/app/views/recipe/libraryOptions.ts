import { cells } from '@kit';
import type { ViewOptions } from './viewParts';

/** The columns, orders and menu of the empty area that the views of the libraries have in common. */
export const libraryOptions: Omit<ViewOptions<unknown>, 'alias'> = {
  sortField: 1,
  headerItems: [
    { text: '名称', name: 'name', sortable: true, reverse: true, sortField: 2 },
    { text: '上次修改时间', name: 'time', cell: cells.time, sortable: true, sortField: 1 },
    { text: '大小', name: 'size', cell: cells.size, sortable: true, sortField: 4 },
  ],
  sortMenu: [
    { name: '文件名', value: 2, reverse: true },
    { name: '上次修改时间', value: 1, reverse: false },
    { name: '大小', value: 4, reverse: false },
  ],
  menuItems: () => [{ name: '上传文件', method: 'uploadFile' }],
};
