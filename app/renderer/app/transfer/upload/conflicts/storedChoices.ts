import { fields } from '../../records/storedValues';
import type { LocalFileNode } from '../localFileNode';
import type { ConflictOptions } from './conflictCheck';

/** What the user chose for the items of a folder that has no tasks yet, by their paths below it. */
export interface StoredChoices {
  skip: string[];
  replace: string[];
}

export function storeChoices(
  folder: LocalFileNode,
  { cancelQueue, rewriteQueue }: ConflictOptions,
): StoredChoices {
  const choices: StoredChoices = { skip: [], replace: [] };
  if (cancelQueue.size + rewriteQueue.size === 0) return choices;
  visit(folder.getKidNodes(), '', (node, path) => {
    if (cancelQueue.has(node)) choices.skip.push(path);
    else if (rewriteQueue.has(node)) choices.replace.push(path);
  });
  return choices;
}

/** The same choices for the folder's items as they were read again. */
export function applyChoices(nodes: LocalFileNode[], choices: StoredChoices): ConflictOptions {
  const [skip, replace] = [new Set(choices.skip), new Set(choices.replace)];
  const [cancelQueue, rewriteQueue] = [new Set<LocalFileNode>(), new Set<LocalFileNode>()];
  if (skip.size + replace.size === 0) return { cancelQueue, rewriteQueue };
  visit(nodes, '', (node, path) => {
    if (skip.has(path)) cancelQueue.add(node);
    else if (replace.has(path)) rewriteQueue.add(node);
  });
  return { cancelQueue, rewriteQueue };
}

export function parseChoices(stored: unknown): StoredChoices {
  const texts = (list: unknown) =>
    Array.isArray(list) ? list.filter((path) => typeof path === 'string') : [];
  return { skip: texts(fields(stored).skip), replace: texts(fields(stored).replace) };
}

function visit(
  nodes: LocalFileNode[],
  above: string,
  see: (node: LocalFileNode, path: string) => void,
): void {
  for (const node of nodes) {
    const path = above + node.getName();
    see(node, path);
    if (node.isDir()) visit(node.getKidNodes(), `${path}/`, see);
  }
}
