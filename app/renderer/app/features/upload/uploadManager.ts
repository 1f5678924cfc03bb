import { emitter } from '@core/emitter';
import { updateMainStore } from '@core/mainStore';
import { lastWork } from '@core/lastWork';
import { spaceAt, type Place } from '@core/place';
import { guardWork } from '@core/unsavedWork';
import { mayAddData, mayAddDataByNow } from '@core/user/mayAddData';
import { pause } from '@shared/base/pause';
import { bridge } from '@shared/bridge';
import { driveSpace } from '@shared/spaces';
import { taskRecorder } from '@transfer/records';
import {
  receiveUploadProgress,
  UPLOAD_CATEGORIES,
  zvUploader,
  type LocalFileNode,
} from '@transfer/upload';
import { addWish, carryOut, unreadWishes } from './carryOut';
import { itemsText } from './itemsText';
import { processors } from './processors';
import { uploadBack } from './uploadBack';
import { uploadDropped } from './uploadDropped';

/** The list of transfers is still to be stored after it. */
const LONGEST_READING = 6000;

/** Once, before any upload is restored. What the user asked for until now is carried out. */
export function initUpload(): void {
  receiveUploadProgress();
  zvUploader.config({
    afterSelect: uploadChosen,
    carryOut,
    afterNativeOpen: (destDir, _dirs, files, options) => uploadBack(destDir, files, options),
  });
  for (const category of UPLOAD_CATEGORIES) {
    zvUploader.addProcessor(category, processors[category]);
  }
  emitter.on('upload:uploadfile', (place) => {
    if (mayAddData(place)) zvUploader.uploadFile(place);
  });
  emitter.on('upload:uploadfolder', (place) => {
    if (mayAddData(place)) zvUploader.uploadFolder(place);
  });
  emitter.on('upload:dndUpload', uploadDropped);
  emitter.on('upload:shellUpload', (paths) => void uploadForFileManager(paths));
  guardWork(unreadWishes);
  guardWork(taskRecorder.unstored);
  // The quit may have begun before the page heard of a drop.
  lastWork.add(() => Promise.race([unreadWishes.save(), pause(LONGEST_READING)]));
  updateMainStore({ manager: { ready: true } });
}

/** The place is that of the click: the dialog may have been open for long, and a safebox be locked by now. */
function uploadChosen(paths: string[], nodes: Promise<LocalFileNode[]>, place: Place): void {
  const { folder } = place;
  const space = folder ? spaceAt(place, folder) : driveSpace;
  addWish({
    name: itemsText(paths[0]!, paths.length),
    paths,
    nodes,
    destDir: folder,
    uploadContext: space.uploadContext,
  });
}

async function uploadForFileManager(paths: string[]): Promise<void> {
  if (paths.length > 0 && (await mayAddDataByNow())) {
    const name = itemsText(paths[0]!, paths.length);
    const { uploadContext } = driveSpace;
    await taskRecorder.recordNow(addWish({ name, paths, uploadContext, isWhole: true }));
  }
  bridge().shellUploadService.taken(paths);
}
