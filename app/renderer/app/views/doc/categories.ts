/** The kinds of documents, as the tabs show them; `groupId` is the service's number for each. */
const categories = [
  { key: 'all', text: '全部文档', groupId: 0 },
  { key: 'doc', text: 'DOC', groupId: 1 },
  { key: 'xls', text: 'XLS', groupId: 2 },
  { key: 'ppt', text: 'PPT', groupId: 3 },
  { key: 'pdf', text: 'PDF', groupId: 4 },
  { key: 'mdoc', text: '在线文档', groupId: 50 },
  { key: 'mxls', text: '在线表格', groupId: 51 },
] as const;

type Category = (typeof categories)[number];
export type CategoryKey = Category['key'];

export function byCategory<Value>(make: (category: Category) => Value): Record<CategoryKey, Value> {
  const entries = categories.map((category) => [category.key, make(category)]);
  return Object.fromEntries(entries) as Record<CategoryKey, Value>;
}
