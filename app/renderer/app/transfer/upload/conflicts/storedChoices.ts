import type { ReplacedFile } from '@protocol';
import { fields, text } from '../../records/storedValues';
import type { LocalFileNode } from '../localFileNode';
import type { ConflictOptions } from './conflictCheck';

/** What the user chose for the items of a folder that has no tasks yet, by their paths below it. */
export interface StoredChoices {
  skip: string[];
  replace: string[];
  /** The files that those of `replace` may replace, by the same paths. */
  replaced?: Record<string, ReplacedFile>;
}

export function storeChoices(
  folder: LocalFileNode,
  { cancelQueue, rewriteQueue }: ConflictOptions,
): StoredChoices {
  const replaced: Record<string, ReplacedFile> = {};
  const choices: StoredChoices = { skip: [], replace: [], replaced };
  if (cancelQueue.size + rewriteQueue.size === 0) return choices;
  visit(folder.getKidNodes(), '', (node, path) => {
    if (cancelQueue.has(node)) choices.skip.push(path);
    else if (rewriteQueue.has(node)) {
      choices.replace.push(path);
      const file = node.getReplaced();
      if (file) replaced[path] = file;
    }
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
    else if (replace.has(path)) {
      rewriteQueue.add(node);
      node.setReplaced(choices.replaced?.[path]);
    }
  });
  return { cancelQueue, rewriteQueue };
}

export function parseChoices(stored: unknown): StoredChoices {
  const { skip, replace, replaced } = fields(stored);
  const files = Object.entries(fields(replaced)).flatMap(([path, file]) => {
    const known = parseReplaced(file);
    return known ? [[path, known] as const] : [];
  });
  return { skip: texts(skip), replace: texts(replace), replaced: Object.fromEntries(files) };
}

/** Nothing of a record from before uploads knew what they replace. */
export function parseReplaced(stored: unknown): ReplacedFile | undefined {
  const { file_id, file_sha, anywhere } = fields(stored);
  const id = text(file_id);
  return id ? { file_id: id, file_sha: texts(file_sha), anywhere: anywhere === true } : undefined;
}

function texts(list: unknown): string[] {
  return Array.isArray(list) ? list.filter((each) => typeof each === 'string') : [];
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
