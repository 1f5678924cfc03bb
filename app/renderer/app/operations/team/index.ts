import { teamShareDialog } from '@features/share';
import { create } from '../create';
import { createDocument } from '../createDocument';
import { download } from '../download';
import { edit } from '../edit';
import { explore } from '../explore';
import { move, moveTo } from '../move';
import { listOf, type Nodes, type OperatorOptions } from '../operatorOptions';
import { previewInTeam } from '../preview';
import { remove } from '../remove';
import { rename, submitRename } from '../rename';
import { locationInTeam } from './locationInTeam';
import { restore } from './restore';

type TeamOperator = typeof teamOperator;

declare module '@core/windowEvents' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type
  interface TeamOperations extends TeamOperator {}
}

/**
 * The operations on a team space's items, as the bus event `teamOperator:action` asks for them. Most
 * are those of the drive, which work in the space of the calling view.
 */
export const teamOperator = {
  create,
  createDocument,
  remove,
  rename,
  submitRename,
  move,
  moveTo,
  download,
  location: locationInTeam,
  explore,
  share: (nodes: Nodes, place: OperatorOptions) =>
    teamShareDialog.show({ place, fileNodes: listOf(nodes) }),
  edit,
  preview: previewInTeam,
  restore,
};
