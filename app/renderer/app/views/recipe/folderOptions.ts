import { cells } from '@kit';

/** The columns and the order that the drive, the safebox and team spaces have in common. */
export const folderOptions = {
  sortField: 2,
  headerItems: [
    { text: '名称', name: 'name', sortable: true, reverse: true, sortField: 2 },
    { text: '上次修改时间', name: 'time', cell: cells.time, sortable: true, sortField: 1 },
    { text: '大小', name: 'size', cell: cells.size },
  ],
  sortMenu: [
    { name: '文件名', value: 2, reverse: true },
    { name: '修改时间', value: 1, reverse: false },
  ],
};
