// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterAll, expect, it } from 'vitest';
import { store } from '@core/store';
import { comeToRest, placeIn, startTestWindow } from '@core/testWindow';
import { registerManager } from '@features/transfers';
import { inSteps } from '@shared/base/inSteps';
import { pause } from '@shared/base/pause';
import { FileNode } from '@shared/model/fileNode';
import { restoreUpload, zvUploader, type UploadTask } from '@transfer/upload';
import { editedCopies } from './editedCopies';
import { onlineEdit, resumeSaves } from '.';
import { localEditWatcher } from './localEditWatcher';

afterAll(comeToRest);

it('has a save take the place of the last run’s, though the document was opened at once', async () => {
  const [path, snapshot] = ['/edits/1/letter.txt', '/edits/backup/1/letter.txt'];
  // `fs.fileLookup_` reports this variable, so raising it later looks like another save of the
  // document.
  let lastModified = 2;
  startTestWindow({
    'download.setTotalCallback': () => {},
    'env.localEditPath': '/edits',
    'env.localEditBackupPath': '/edits/backup',
    'sdk.disk.checkDownloadFile': async () => ({ download_url: 'http://a', file_sha: 'known' }),
    'fs.fileLookup_': async ([looked]: string[]) => [
      { path: looked, name: 'letter.txt', size: 1, lastModified },
    ],
    'fs.copyFile': async () => {},
    'fs.calcSha1': async () => 'newer',
    'fs.openFile': async () => {},
    'sdk.disk.fetchDirPath': async () => ({ items: [{ dir_key: 'top' }] }),
  });
  registerManager();
  const file = { file_id: 'letter', filename: 'letter.txt', pdir_key: 'top', ppdir_key: 'root' };
  // The file's time is 2 but the stored state says 1, so the copy holds a save the cloud is not
  // known to have. Its digest is the one the service answers with, which lets the open reuse the
  // copy instead of downloading.
  await editedCopies.keep({
    path,
    opened: 0,
    file,
    space: { alias: 'disk', uploadContext: { category: 'disk' }, downloadContext: {} },
    stored: { size: 1, lastModified: 1 },
    sha1: 'known',
    saved: { size: 1, lastModified, snapshot },
  });
  // The open is asked for before the last run's saves are taken up, and `onlineEdit` holds it back
  // until `savesResumed` settles.
  const opened = new Promise<void>((completeCb) =>
    onlineEdit(new FileNode(file), { ...placeIn(), completeCb }),
  );
  // Gives an open that doesn't wait 300 ms to get through. The test goes on either way, since
  // `opened` may still be pending here.
  await Promise.race([opened, pause(300)]);

  // The last run's upload, paused. Its raw file is the snapshot that the copy names in `saved`,
  // which ties the two together.
  const node = { _id: 'a', _name: 'letter.txt', _category: 'disk', _raw_file: { path: snapshot } };
  const record = { fileNode_: node, destDirNode_: { _id: 'top' }, saveState_: 'pause' };
  const older = (await inSteps(restoreUpload(record))) as UploadTask;
  store.commit('manager/addTasks', [older]);
  // The older task must be in the store by now, or there would be nothing to find for the
  // snapshot.
  await resumeSaves();
  await opened;
  const replaced: boolean[] = [];
  // Takes the place of a real upload and records whether the new save names the restored task as
  // the one it replaces.
  zvUploader.config({
    async afterNativeOpen(_folder, _folders, _files, options) {
      replaced.push(options.older === older);
      return [older];
    },
  });
  // The size stays 1, so the time alone makes this a new state: 3 where the saved one had 2.
  lastModified = 3;
  await localEditWatcher.finish();
  expect(replaced).toEqual([true]);
});
