import type { SdkError } from '@bridge';
import { spaceAt, type Place } from '@core/place';
import type { FileNode } from '@shared/model/fileNode';
import { spaceOf, type Space } from '@shared/spaces';

/**
 * What a caller tells an operation: where the user asked for it, whose view (`mod`) the operation
 * updates, and more of which each operation reads only its own fields.
 */
export interface OperatorOptions extends Place {
  /** The chosen menu entry's own. */
  payload?: unknown;
  /** The search view shows items of the safebox. */
  searchSafebox?: boolean;
  /** Deletes without asking. */
  silent?: boolean;
  /** Deletes only what still has the content that has come down (see `Finished`). */
  contents?: ReadonlyMap<FileNode, string>;
  /** The kind of space that an upload went to: its folder doesn't tell. */
  category?: string;
  /** The key of the file that went up, to be marked in its folder. */
  file?: string;
  /** The upload's name, told where that of its folder isn't known. */
  name?: string;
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
export function callerSpace(options: OperatorOptions, node?: FileNode): Space {
  return options.searchSafebox ? spaceOf('safebox', node) : spaceAt(options, node);
}
