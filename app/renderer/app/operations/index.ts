/**
 * What is done with items. Each is a function in a file of this folder and a line of `operator`.
 *
 * - It asks `callerSpace` once: the user may be elsewhere before it ends.
 * - One over many items is a `runBatch`, which shows the progress, announces the changes and answers what
 *   was done, also when a request failed. A quit waits for it, and asks when it fails.
 * - What is deleted or moved names its folder: the service leaves alone what somebody has put elsewhere
 *   meanwhile. Libraries and searches mean their items `whereverTheyLie`.
 */
import { copy, cut, paste } from './clipboard';
import { create } from './create';
import { createDocument } from './createDocument';
import { decompress } from './decompress';
import { download } from './download';
import { edit } from './edit';
import { explore } from './explore';
import { fileInfo } from './fileInfo';
import { add2sharedir, store2zyvo } from './groupCopies';
import { closeInbox, inbox } from './inbox';
import { location } from './location';
import { copyTo, move, moveOutSafebox, moveTo } from './move';
import { move2safebox } from './move2safebox';
import { cancelOnlineEdit, onlineEdit } from './localEdit';
import { pdfTransfer } from './pdfTransfer';
import { preview } from './preview';
import { remove } from './remove';
import { rename, submitRename } from './rename';
import { copyToTeam } from './team/importIntoTeam';
import { playShared, saveShared, share, shareEdit } from './share';

export { batchesUnderWay } from './runBatch';

type Operator = typeof operator;

declare module '@core/windowEvents' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type
  interface Operations extends Operator {}
}

/**
 * The operations on drive items by name, as the bus event `operator:action` asks for them. They
 * take the items (one or several) and `OperatorOptions`; what else some of them take stands
 * between the two.
 */
export const operator = {
  create,
  createDocument,
  remove,
  rename,
  submitRename,
  move,
  moveTo,
  moveOutSafebox,
  move2safebox,
  copy,
  paste,
  cut,
  copyTo,
  copyToTeam,
  download,
  downloadTurbo: download,
  downloadNormal: download,
  location,
  edit,
  share,
  shareEdit,
  preview,
  onlineEdit,
  cancelOnlineEdit,
  add2sharedir,
  store2zyvo,
  inbox,
  decompress,
  closeInbox,
  explore,
  pdfTransfer,
  fileInfo,
  saveShared,
  playShared,
};
