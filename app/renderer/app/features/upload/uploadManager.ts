import { emitter } from '@core/emitter';
import { updateMainStore } from '@core/mainStore';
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
import { mayUpload, newDriveRoot, openFolderOf } from './destinations';
import { processors } from './processors';
import { submit } from './submit';
import { uploadBack } from './uploadBack';
import { uploadDropped } from './uploadDropped';
import ZvUploadBox from './ZvUploadBox.vue';

const shownView = () => store.state.nav.curModAlias;

/** Once, before any upload is restored. What the user asked for until now is carried out. */
export function initUpload(): void {
  receiveUploadProgress();
  zvUploader.config({
    beforeSelect(dirs) {
      if (dirs.length > 0) zvProgress.show('正在分析文件夹');
    },
    afterSelect(dirs, files, destDir, mod) {
      zvProgress.hide();
      void selectUploadDest([...dirs, ...files], destDir, mod);
    },
    afterDnd: (destDir, dirs, files, mod, done) =>
      void selectUploadDest([...dirs, ...files], destDir, mod, done),
    afterShellSelectFiles(nodes) {
      zvProgress.hide();
      void uploadToChosenFolder(nodes);
    },
    afterNativeOpen: (destDir, _dirs, files, options) => uploadBack(destDir, files, options),
  });
  for (const category of UPLOAD_CATEGORIES) {
    zvUploader.addProcessor(category, processors[category]);
  }
  emitter.on('upload:uploadfile', () => {
    const mod = shownView();
    if (mayUpload(mod)) zvUploader.uploadFile(openFolderOf(mod), mod);
  });
  emitter.on('upload:uploadfolder', () => {
    const mod = shownView();
    if (mayUpload(mod)) zvUploader.uploadFolder(openFolderOf(mod), mod);
  });
  emitter.on('upload:dndUpload', (...drop) => void uploadDropped(...drop));
  emitter.on('upload:shellUpload', (paths) => void buildShellSelectedPaths(paths));
  updateMainStore({ manager: { ready: true } });
}

async function selectUploadDest(
  nodes: LocalFileNode[],
  destDir: FileNode | undefined,
  mod: string,
  finished?: Finished,
): Promise<void> {
  const openFolder = openFolderOf(mod);
  if (!openFolder) return uploadToChosenFolder(nodes);
  const folder = destDir ?? openFolder;
  await submit(folder, nodes, spaceOf(mod, folder).uploadContext, { finished });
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
