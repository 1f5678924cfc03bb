import { spaceAt, type Place } from '@core/place';
import { mayAddData } from '@core/user/mayAddData';
import type { LocalItems } from '@core/windowEvents';
import type { FileNode } from '@shared/model/fileNode';
import { driveSpace } from '@shared/spaces';
import type { Finished } from '@transfer/upload';
import { addWish } from './carryOut';
import { itemsText } from './itemsText';

/** Files and folders of this computer were dropped on, or pasted into, a folder, or a view without any. */
export function uploadDropped(
  destDir: FileNode | undefined,
  { first, count, paths }: LocalItems,
  place: Place,
  finished?: Finished,
): void {
  if (!mayAddData(place)) return;
  const { uploadContext } = destDir ? spaceAt(place, destDir) : driveSpace;
  const name = itemsText(first, count);
  addWish({ name, paths, destDir, uploadContext, finished, isAnnounced: true });
}
