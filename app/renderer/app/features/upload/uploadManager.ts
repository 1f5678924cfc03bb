import { emitter } from '@core/emitter';
import { updateMainStore } from '@core/mainStore';
import type { Place } from '@core/place';
import { store } from '@core/store';
import { zvProgress } from '@kit/progress';
import type { FileNode } from '@shared/model/fileNode';
import { driveSpace, spaceOf } from '@shared/spaces';
import { openDialog } from '@shared/ui';
import {
  buildShellSelectedPaths,
  receiveUploadProgress,
  UPLOAD_CATEGORIES,
  zvUploader,
  type Finished,
  type LocalFileNode,
} from '@transfer/upload';
import { addBatchTasks } from './batchStatistics';
import { mayUpload, newDriveRoot } from './destinations';
import { processors } from './processors';
import { submit } from './submit';
import { uploadBack } from './uploadBack';
import { uploadDropped } from './uploadDropped';
import ZvUploadBox from './ZvUploadBox.vue';

/** Once, before any upload is restored. What the user asked for until now is carried out. */
export function initUpload(): void {
  receiveUploadProgress();
  zvUploader.config({
    beforeSelect(dirs) {
      if (dirs.length > 0) zvProgress.show('正在分析文件夹');
    },
    afterSelect(dirs, files, place) {
      zvProgress.hide();
      const nodes = [...dirs, ...files];
      void (place.folder ? upload(nodes, place.folder, place) : uploadToChosenFolder(nodes));
    },
    afterDnd: (destDir, dirs, files, place, done) =>
      void upload([...dirs, ...files], destDir, place, done),
    afterShellSelectFiles(nodes) {
      zvProgress.hide();
      void uploadToChosenFolder(nodes);
    },
    afterNativeOpen: (destDir, _dirs, files, options) => uploadBack(destDir, files, options),
  });
  for (const category of UPLOAD_CATEGORIES) {
    zvUploader.addProcessor(category, processors[category]);
  }
  emitter.on('upload:uploadfile', (place) => {
    if (mayUpload(place)) zvUploader.uploadFile(place);
  });
  emitter.on('upload:uploadfolder', (place) => {
    if (mayUpload(place)) zvUploader.uploadFolder(place);
  });
  emitter.on('upload:dndUpload', (...drop) => void uploadDropped(...drop));
  emitter.on('upload:shellUpload', (paths) => void buildShellSelectedPaths(paths));
  updateMainStore({ manager: { ready: true } });
}

async function upload(
  nodes: LocalFileNode[],
  folder: FileNode,
  { mod, team }: Place,
  finished?: Finished,
): Promise<void> {
  const { uploadContext } = spaceOf(mod, folder, team?.getTeamUin());
  await submit(folder, nodes, uploadContext, { finished });
}

async function uploadToChosenFolder(fileNodes: LocalFileNode[]): Promise<void> {
  if (fileNodes.length === 0) return;
  const folder = await openDialog(ZvUploadBox, (finish: (folder?: FileNode) => void) => ({
    rootNode: newDriveRoot(),
    onSubmit: finish,
    onClose: finish,
    onCreateDir: (dirInfo, pdirKey) => store.view('disk').commit('createDir', { dirInfo, pdirKey }),
  })).answer;
  if (folder) addBatchTasks(await submit(folder, fileNodes, driveSpace.uploadContext));
}
