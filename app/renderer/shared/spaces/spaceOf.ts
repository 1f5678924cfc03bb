import type { FileNode } from '../model/fileNode';
import { driveSpace } from './driveSpace';
import type { Space } from './space';

type SpaceChoice = (node?: FileNode) => Space;

const choices = new Map<string, SpaceChoice>();

/**
 * The space of a view's items; the drive, unless the view has said otherwise. An operation asks
 * once, before its first request: the user may open another group or team while it runs.
 */
export function spaceOf(alias: string | undefined, node?: FileNode): Space {
  return choices.get(alias ?? '')?.(node) ?? driveSpace;
}

/** A view that mixes the items of several spaces chooses by the node. */
export function registerSpace(alias: string, choose: SpaceChoice): void {
  choices.set(alias, choose);
}
