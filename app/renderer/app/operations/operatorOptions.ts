import type { SdkError } from '@bridge';
import type { FileNode } from '@shared/model/fileNode';
import { spaceOf, type Space } from '@shared/spaces';

/** What a caller tells an operation; each operation reads only its own fields. */
export interface OperatorOptions {
  /** The alias of the calling view, whose store module the operation updates. */
  mod?: string;
  /** The chosen menu entry's own. */
  payload?: unknown;
  /** The search view shows items of the safebox. */
  searchSafebox?: boolean;
  /** Deletes without asking. */
  silent?: boolean;
  /** The items were dragged to their target. */
  isDropped?: boolean;
  /** The target of a move lies in the drive, not in the items' own space. */
  method?: 'moveOutSafebox';
  /** A move or copy has ended; with the failure when a request failed as a whole. */
  done?: (error?: SdkError) => void;
  progressCb?: (processed: number) => void;
  failCb?: (error: SdkError) => void;
  completeCb?: () => void;
}

/** One item, or several of which the first counts or all do. */
export type Nodes = FileNode | readonly FileNode[];

export function firstOf(nodes: Nodes): FileNode | undefined {
  return 'length' in nodes ? nodes[0] : nodes;
}

/** A list of the operation's own: the caller's selection may change while it runs. */
export function listOf(nodes: Nodes): FileNode[] {
  return 'length' in nodes ? [...nodes] : [nodes];
}

/** The space in which the caller's items lie. */
export function callerSpace({ mod, searchSafebox }: OperatorOptions, node?: FileNode): Space {
  return spaceOf(searchSafebox ? 'safebox' : mod, node);
}
