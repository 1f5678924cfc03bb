/** The lists that may answer twice and that a page may follow. */
const listNames = [
  'fetchDirFileList',
  'fetchDirFileBatchList',
  'fetchDirList',
  'fetchFileList',
  'fetchLibFileList',
  'fetchSafeBoxList',
] as const;

export type ListName = (typeof listNames)[number];

export function isListName(name: unknown): name is ListName {
  return listNames.includes(name as ListName);
}
