import type { ReplacedFile } from '@protocol';
import { fields, text, texts } from '../../records/storedValues';
import type { LocalFileNode } from '../localFileNode';

/** What the user chose for the items of a folder that has no tasks yet, by their paths below it. */
export interface StoredChoices {
  skip: string[];
  replace: string[];
  /** The files that those of `replace` may replace, by the same paths. */
  replaced?: Record<string, ReplacedFile>;
}

export function storeChoices(nodes: LocalFileNode[]): StoredChoices {
  const replaced: Record<string, ReplacedFile> = {};
  const choices: StoredChoices = { skip: [], replace: [], replaced };
  visit(nodes, '', (node, path) => {
    if (!node._choice) return;
    choices[node._choice].push(path);
    const file = node.getReplaced();
    if (file) replaced[path] = file;
  });
  return choices;
}

/** The same choices for the folder's items as they were read again. */
export function applyChoices(nodes: LocalFileNode[], choices: StoredChoices): void {
  const [skip, replace] = [new Set(choices.skip), new Set(choices.replace)];
  if (skip.size + replace.size === 0) return;
  visit(nodes, '', (node, path) => {
    node._choice = skip.has(path) ? 'skip' : replace.has(path) ? 'replace' : undefined;
    node.setReplaced(choices.replaced?.[path]);
  });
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
  const { file_id, file_sha, anywhere, beside } = fields(stored);
  const id = text(file_id);
  if (!id) return undefined;
  return {
    file_id: id,
    file_sha: texts(file_sha),
    anywhere: anywhere === true,
    // Empty where it comes beside none.
    beside: typeof beside === 'string' ? beside : undefined,
  };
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
