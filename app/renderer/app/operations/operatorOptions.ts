import type { SdkError } from '@bridge';
import type { FileNode } from '@shared/model/fileNode';

/** What a caller tells an operation; each operation reads only its own fields. */
export interface OperatorOptions {
  /** The alias of the calling view, whose store module the operation updates. */
  mod?: string;
  /** The chosen menu entry's own. */
  payload?: unknown;
  progressCb?: (processed: number) => void;
  failCb?: (error: SdkError) => void;
  completeCb?: () => void;
}

/** One item, or several of which the first counts or all do. */
export type Nodes = FileNode | readonly FileNode[];

export function firstOf(nodes: Nodes): FileNode | undefined {
  return 'length' in nodes ? nodes[0] : nodes;
}
