import { store } from '@core/store';
import type { FileItem } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import { namespace } from '@shared/base/console';
import { FileNode } from '@shared/model/fileNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { driveSpace, spaceOf, type Space } from '@shared/spaces';
import { toErrorInfo } from '@transfer/tasks';
import type { UploadTask } from '@transfer/upload';

const logger = namespace('operator');

export class FolderNotFound extends Error {}

/** What an edit needs to know of the space of its document. */
export type EditSpace = Pick<
  Space,
  'uploadContext' | 'downloadContext' | 'path' | 'currentPath' | 'home'
>;

/** The cloud folder in which the document was last known, with those above it where they can be told. */
export async function findDestination(document: FileNode, space: EditSpace): Promise<FileNode> {
  const key = document.getPdirKey();
  if (!key) throw new FolderNotFound();
  const path = await space.path?.(key).catch((error: unknown) => {
    logger.error('no path to the folder of an edited file', error);
  });
  const folder = path?.reduce<FileNode | undefined>((above, item) => {
    const below = new FileNode(item);
    below.setParent(above);
    return below;
  }, undefined);
  return folder ?? new FileNode({ dir_key: key, pdir_key: document.getPPdirKey() });
}

const { folderGone, notAllowed, notInTeam, notInGroup, safeTokenEnded, otherSpace } = resultCodes;
const LOST_FOLDER: unknown[] = [folderGone, notAllowed, notInTeam, notInGroup];

/** Its folder is deleted, or closed to the user: no retry would ever bring the document there. */
export function hasLostFolder(failure: unknown): boolean {
  return LOST_FOLDER.includes(toErrorInfo(failure).ret);
}

/**
 * Where the document lies by now, if this save was refused as it has gone into the safebox or come out of it.
 * After a crash the save may still be on its way to the space before.
 */
export function spaceAfter(save: UploadTask): EditSpace | undefined {
  const { ret } = save.getErrorInfo();
  if (ret === safeTokenEnded && save.getCategory() !== 'safebox') return spaceOf('safebox');
  return ret === otherSpace ? driveSpace : undefined;
}

/** Where a refused save is sent next: to the top of the safebox if that is its space, else of the user's drive. */
export async function findRefuge(space: EditSpace): Promise<{ space: EditSpace; place: FileItem }> {
  if (space.downloadContext.safebox) {
    const { safe_box_dirkey, safe_box_pdirkey } = await diskServices('PERSON').checkSafeBoxStatus();
    return { space, place: { pdir_key: safe_box_dirkey, ppdir_key: safe_box_pdirkey } };
  }
  const { main_dir_key, root_dir_key } = store.state.userInfo;
  const place = { pdir_key: main_dir_key ?? undefined, ppdir_key: root_dir_key ?? undefined };
  return { space: driveSpace, place };
}
