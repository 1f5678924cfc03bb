/*
 * Defines the document categories once and derives from them both their key type and records with
 * a value per category.
 */
import { DocumentGroup } from '@base/fileKinds';

/** The kinds of documents, as the tabs show them. */
const categories = [
  { key: 'all', text: '全部文档', groupId: 0 },
  { key: 'doc', text: 'DOC', groupId: DocumentGroup.text },
  { key: 'xls', text: 'XLS', groupId: DocumentGroup.sheet },
  { key: 'ppt', text: 'PPT', groupId: DocumentGroup.slides },
  { key: 'pdf', text: 'PDF', groupId: DocumentGroup.pdf },
  { key: 'mdoc', text: '在线文档', groupId: DocumentGroup.onlineText },
  { key: 'mxls', text: '在线表格', groupId: DocumentGroup.onlineSheet },
] as const;

type Category = (typeof categories)[number];
export type CategoryKey = Category['key'];

/**
 * Calls make once for each category: returning the groupId gives all the value 0.
 * Object.fromEntries loses the exact keys, so the cast restores them.
 */
export function byCategory<Value>(make: (category: Category) => Value): Record<CategoryKey, Value> {
  const entries = categories.map((category) => [category.key, make(category)]);
  return Object.fromEntries(entries) as Record<CategoryKey, Value>;
}
