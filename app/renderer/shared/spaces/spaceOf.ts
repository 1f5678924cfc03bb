import type { FileNode } from '../model/fileNode';
import { driveSpace } from './driveSpace';
import type { Space } from './space';

type SpaceChoice = (node?: FileNode, teamUin?: number) => Space;

const choices = new Map<string, SpaceChoice>();

/**
 * The space of a view's items; the drive, unless the view has said otherwise. An operation asks
 * once, before its first request: the user may open another group or team while it runs. An item that
 * doesn't know its team lies in that of the place where it was chosen.
 */
export function spaceOf(alias: string | undefined, node?: FileNode, teamUin?: number): Space {
  return choices.get(alias ?? '')?.(node, teamUin) ?? driveSpace;
}

/** A view that mixes the items of several spaces chooses by the node. */
export function registerSpace(alias: string, choose: SpaceChoice): void {
  choices.set(alias, choose);
}
