// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { afterAll, expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { comeToRest, startTestWindow } from '@core/testWindow';
import { registerManager } from '@features/transfers';
import { resultCodes } from '@protocol/resultCodes';
import { pause } from '@shared/base/pause';
import { inSteps } from '@shared/base/inSteps';
import { registerSpace, safeboxSpace } from '@shared/spaces';
import { provideLeads, zvConfirm, zvToast, type Leads, type ToastOptions } from '@shared/ui';
import { restoreUpload, zvUploader, type UploadTask } from '@transfer/upload';
import { editedCopies } from './editedCopies';
import { localEditWatcher } from './localEditWatcher';
import { resumeSaves } from './resumeSaves';

afterAll(comeToRest);

// Each row gives the end of the title, the download context, whether the copy is still on the
// disk, and the arguments expected for each deletion. A copy that can't be found under its
// recorded path must lead to no deletion at all, while its record goes in every case.
it.each<[string, { safebox?: true }, boolean, unknown[]]>([
  ['of the drive that has got another name', {}, false, []],
  ['of the safebox that has got another name', { safebox: true }, false, []],
  ['of the safebox that was left', { safebox: true }, true, [['/edits/1/letter.txt']]],
])(
  'deletes no file but the very copy: one %s',
  async (_which, downloadContext, isThere, deleted) => {
    // Used both for the record and for the file on the disk, so the copy holds no change that
    // still has to be uploaded.
    const stored = { size: 1, lastModified: 1 };
    const { calls } = startTestWindow({
      'download.setTotalCallback': () => {},
      'fs.fileLookup_': () =>
        isThere ? Promise.resolve([stored]) : Promise.reject(new Error('ENOENT')),
      'fs.deleteFile': () => Promise.resolve(),
    });
    registerManager();
    // Opened at time 0, long ago, and unchanged since: such a copy is cleared away by
    // `resumeSaves`.
    await editedCopies.keep({
      path: '/edits/1/letter.txt',
      opened: 0,
      file: { file_id: 'letter', filename: 'letter.txt', pdir_key: 'top', ppdir_key: 'root' },
      space: { alias: 'disk', uploadContext: { category: 'disk' }, downloadContext },
      stored,
      sha1: 'known',
    });
    await resumeSaves();
    expect(await editedCopies.all()).toEqual([]);
    // Matches by prefix, so the deletion of a whole folder would be caught as well as that of a
    // file.
    const deletions = calls.filter(([member]) => member.startsWith('fs.delete'));
    expect(deletions.map(([, ...paths]) => paths)).toEqual(deleted);
  },
);

// Plays two starts of the client. The first gets stuck while it copies the snapshot, the second
// has to remove the folder that was begun, which it can know only from the `preparing` path in the
// record.
it('leaves no snapshot of a save that was being prepared when the client ended', async () => {
  let snapshot = '';
  const { calls } = startTestWindow({
    'download.setTotalCallback': () => {},
    'env.localEditPath': '/edits',
    'env.localEditBackupPath': '/backup',
    'sdk.disk.fetchDirPath': async () => ({ items: [{ dir_key: 'top' }] }),
    'fs.deleteFolderRecursive': async () => {},
    'fs.fileLookup_': async () => [{ size: 2, lastModified: 2 }],
    'fs.copyFile': (_copy: string, path: string) => {
      // The folder has a random name, so the path is caught here for the checks below.
      snapshot = path;
      // Never resolves: the save stays in preparation, as if the client had ended in the middle of
      // the copy.
      return new Promise(() => {});
    },
  });
  registerManager();
  // Size 1 is recorded but the disk reports size 2, so the watcher finds a save to upload.
  await editedCopies.keep({
    path: '/edits/2/letter.txt',
    opened: 0,
    file: { file_id: 'letter', filename: 'letter.txt', pdir_key: 'top', ppdir_key: 'root' },
    space: { alias: 'disk', uploadContext: { category: 'disk' }, downloadContext: {} },
    stored: { size: 1, lastModified: 1 },
    sha1: 'known',
  });
  await resumeSaves();
  // Not awaited, because it waits for the copy that never ends. `finish` takes the save at once,
  // without the quiet time.
  void localEditWatcher.finish();
  await expect.poll(() => snapshot).toMatch(/^\/backup\/.+\/letter.txt$/);
  await resumeSaves();
  // Cuts the file name off, so "/backup/x/letter.txt" leaves "/backup/x", the folder made for this
  // one snapshot.
  const folder = snapshot.slice(0, -'/letter.txt'.length);
  expect(calls).toContainEqual(['fs.deleteFolderRecursive', folder]);
  // The records outlive a single test, and a later `resumeSaves` would find this one.
  await editedCopies.forget('/edits/2/letter.txt');
});

it('lists no upload as unfinished whose snapshot went when it arrived', async () => {
  // Of all the paths asked for, just "/backup/2/b" exists; the other three uploads have lost their
  // file.
  startTestWindow({
    'download.setTotalCallback': () => {},
    'env.localEditBackupPath': '/backup',
    'fs.deleteFolderRecursive': () => Promise.resolve(),
    'fs.fileLookup_': ([path]: string[]) =>
      path === '/backup/2/b' ? Promise.resolve([{ size: 1 }]) : Promise.reject(new Error('ENOENT')),
  });
  registerManager();
  // Builds an upload as it would be read back after a restart. `fileDelete_` marks a file that is
  // removed with its upload, as snapshots are.
  const restore = (path: string, fileDelete_: boolean, saveState_: string) => {
    const fileNode_ = { _id: path, _name: path, _category: 'disk', _raw_file: { path } };
    const record = { fileNode_, destDirNode_: { _id: 'top' }, saveState_, fileDelete_ };
    return inSteps(restoreUpload(record)) as Promise<UploadTask>;
  };
  // Only the first is to go: paused, with a snapshot that no longer exists. The second still has
  // its file, the third is done and needs none, and the fourth is a user's own file and no
  // snapshot.
  const tasks = await Promise.all([
    restore('/backup/1/a', true, 'pause'),
    restore('/backup/2/b', true, 'pause'),
    restore('/backup/3/c', true, 'done'),
    restore('/home/d', false, 'pause'),
  ]);
  store.commit('manager/addTasks', tasks);
  await resumeSaves();
  expect(store.state.manager!.taskRootNode.getAllTasks().map((task) => task.getName())).toEqual([
    ...['/backup/2/b', '/backup/3/c', '/home/d'],
  ]);
});

// After the title come the space of the refused upload, its error, the space that the record names
// now, the document's folder there, and the folder of the refused upload. In the second row both
// folders are "box", so equal folder ids must not keep the save from being sent again.
it.each([
  ['into the safebox', 'disk', resultCodes.safeTokenEnded, 'safebox', 'box', 'former'],
  ['into the safebox', 'disk', resultCodes.safeTokenEnded, 'safebox', 'box', 'box'],
  ['out of the safebox', 'safebox', resultCodes.otherSpace, 'disk', 'main', 'former'],
])(
  'sends a save after its document that has gone %s, though a crash came before the new upload (%#)',
  async (_where, before, ret, now, top, sentTo) => {
    const [path, snapshot] = [`/edits/${now}/letter.txt`, `/edits/backup/${now}/letter.txt`];
    startTestWindow({
      'download.setTotalCallback': () => {},
      'env.localEditPath': '/edits',
      'env.localEditBackupPath': '/edits/backup',
      'fs.fileLookup_': async () => [{ size: 2, lastModified: 2 }],
      'fs.copyFile': async () => {},
      'fs.calcSha1': async () => 'newer',
      'relq.invoke': async () => ({ safe_box_dirkey: 'box', items: [{ dir_key: 'box' }] }),
      'sdk.disk.fetchDirPath': async () => ({ items: [{ dir_key: 'main' }] }),
    });
    registerManager();
    registerSpace('safebox', () => safeboxSpace({ get: () => 'token', renew() {} }));
    store.commit('userInfo/saveUserInfo', { main_dir_key: 'main' });
    // The record as `moveTo` leaves it: space and folder are the new ones, while `saved` still
    // belongs to the upload that was refused in the old space.
    await editedCopies.keep({
      path,
      opened: 0,
      file: { file_id: 'letter', filename: 'letter.txt', pdir_key: top, ppdir_key: 'root' },
      space: {
        alias: now,
        uploadContext: { category: now as 'disk' },
        downloadContext: now === 'safebox' ? { safebox: true } : {},
      },
      stored: { size: 1, lastModified: 1 },
      sha1: 'known',
      saved: { size: 2, lastModified: 2, snapshot },
    });
    // The path equals the snapshot in the record, which is what connects this upload with the
    // saved state.
    const node = {
      _id: 'a',
      _name: 'letter.txt',
      _category: before,
      _raw_file: { path: snapshot },
    };
    const refused = { saveState_: 'error', errorInfo_: { ret } };
    const record = { fileNode_: node, destDirNode_: { _id: sentTo }, ...refused };
    store.commit('manager/addTasks', [(await inSteps(restoreUpload(record))) as UploadTask]);
    const sent: unknown[] = [];
    // Catches what would be uploaded. The promise never resolves, so the watcher stays in its call
    // and can't send the same save twice.
    zvUploader.config({
      afterNativeOpen(folder, _folders, _files, { uploadContext, replaced }) {
        sent.push([uploadContext.category, folder.getId(), replaced.file_id]);
        return new Promise(() => {});
      },
    });
    await resumeSaves();
    // Urges the watcher at every poll, as its own rhythm of a look every 3 s and 2 s of quiet
    // would make the test slow.
    const sendNow = () => {
      void localEditWatcher.finish();
      return sent;
    };
    // Exactly one upload, into the new space and folder, and still for the id "letter": the
    // document gets a new version and no second file appears.
    await expect.poll(sendNow).toEqual([[now, top, 'letter']]);
    // Watcher and records are shared by the tests here, and the first two rows even use the same
    // path.
    localEditWatcher.cancelWatch(path);
    await editedCopies.forget(path);
  },
);

// Follows a refused upload from the restart to the notice: the session takes it over, finds it
// failed, and tells the failure with the team number from the record, not with that of a team on
// display.
it("leads to the bin of the document's own team while that has no room for a save", async () => {
  const [path, snapshot] = ['/edits/3/letter.txt', '/edits/backup/3/letter.txt'];
  const { calls } = startTestWindow({
    'app.notify': () => {},
    'download.setTotalCallback': () => {},
    'env.localEditPath': '/edits',
    'env.localEditBackupPath': '/edits/backup',
    'fs.fileLookup_': async () => [{ size: 2, lastModified: 2 }],
  });
  registerManager();
  // Collects the team number that each request for the recycle bin brings.
  const ledTo: unknown[] = [];
  const teamRecycleBin = (teamUin?: number) => {
    ledTo.push(teamUin);
    return { name: '清理回收站', go() {} };
  };
  provideLeads({ teamRecycleBin } as Partial<Leads> as Leads);
  // The disk reports the same state as `saved`, so the watcher sees no new save and the refused
  // upload alone causes the notice.
  await editedCopies.keep({
    path,
    opened: 0,
    file: { file_id: 'letter', filename: 'letter.txt', pdir_key: 'plans', ppdir_key: 'root' },
    space: {
      alias: 'teamFile',
      uploadContext: { category: 'team' },
      downloadContext: { team_uin: 8 },
    },
    stored: { size: 1, lastModified: 1 },
    sha1: 'known',
    saved: { size: 2, lastModified: 2, snapshot },
  });
  const node = { _id: 'a', _name: 'letter.txt', _category: 'team', _raw_file: { path: snapshot } };
  const refused = { saveState_: 'error', errorInfo_: { ret: resultCodes.teamSpaceFull } };
  const record = { fileNode_: node, destDirNode_: { _id: 'plans' }, ...refused };
  const upload = (await inSteps(restoreUpload(record))) as UploadTask;
  store.commit('manager/addTasks', [upload]);
  const tell = vi.spyOn(zvToast, 'error');
  await resumeSaves();
  // Polled, because the session first looks for the reason of the failure and tells it some time
  // after `resumeSaves` has resolved.
  await expect.poll(() => ledTo).toEqual([8]);
  expect(calls).toContainEqual(['app.notify', expect.stringMatching(/^letter.txt上传失败/)]);

  const isOver = vi.fn();
  // `until` resolves when the notice is to be taken back. Going on with the upload is no success
  // yet, so the notice has to stay; destroying it makes the session give up the save, which ends
  // the notice.
  void (tell.mock.lastCall![0] as ToastOptions).until!.then(isOver);
  upload.goOn();
  await Promise.resolve();
  expect(isOver).not.toHaveBeenCalled();
  upload.destroy();
  await expect.poll(() => isOver.mock.calls).toHaveLength(1);
  localEditWatcher.cancelWatch(path);
  await editedCopies.forget(path);
});

// Each row names the button that is pressed and the names of the documents that are uploaded after
// it.
it.each([
  ['上传', ['plan.odt']],
  ['不上传', []],
])(
  'offers once what an earlier version has left beside a copy, and uploads it only for “%s”',
  async (word, expected) => {
    const path = `/edits/${word}/letter.txt`;
    const other = `/edits/${word}/plan.odt`;
    // Both files have the recorded size and time, so the watched letter counts as unchanged and
    // any upload comes from the document beside it.
    const { calls } = startTestWindow({
      'download.setTotalCallback': () => {},
      'env.localEditPath': '/edits',
      'env.localEditBackupPath': '/backup',
      'fs.openSaveDirectory': () => {},
      'fs.documentsIn': async () => [path, other],
      'fs.deleteFile': async () => {},
      'fs.fileLookup_': async () => [{ size: 1, lastModified: 1 }],
      'fs.copyFile': async () => {},
      'fs.calcSha1': async () => 'plan',
      'sdk.disk.fetchDirPath': async () => ({ items: [{ dir_key: 'top' }] }),
    });
    registerManager();
    const sent: unknown[] = [];
    zvUploader.config({
      // `beside` carries the id of the watched document in whose folder the other one was found.
      afterNativeOpen(_folder, _folders, _files, { name, replaced: { beside } }) {
        expect(beside).toBe('letter');
        sent.push(name);
        return new Promise(() => {});
      },
    });
    // Opened just now, so the copy is not cleared away and its folder is still looked at.
    await editedCopies.keep({
      path,
      opened: Date.now(),
      file: { file_id: 'letter', filename: 'letter.txt', pdir_key: 'top', ppdir_key: 'root' },
      space: { alias: 'disk', uploadContext: { category: 'disk' }, downloadContext: {} },
      stored: { size: 1, lastModified: 1 },
      sha1: 'known',
    });
    // Keeps the question from being shown; the test answers by calling the handlers that were
    // passed to it.
    const questions = vi.spyOn(zvConfirm, 'info').mockImplementation(() => {});
    await resumeSaves();
    const question = questions.mock.lastCall![0];
    expect(question.desc).toBe('plan.odt');
    const told = vi.spyOn(zvToast, 'info');
    // The row's word is compared with the label of the confirming button, so one test body serves
    // both answers.
    if (word === question.okBtnText) question.ok!();
    else {
      question.cancel!();
      // After a refusal a notice offers to show the document in its folder, as it stays on the
      // disk.
      (told.mock.lastCall![0] as ToastOptions).actionClick!();
      expect(calls).toContainEqual(['fs.openSaveDirectory', other]);
    }
    // The answer is stored in the background. The next start must come after that, or it could ask
    // a second time.
    await expect.poll(() => editedCopies.find(other)).not.toHaveProperty('isOffered', true);
    await resumeSaves();
    expect(questions).toHaveBeenCalledOnce();
    questions.mockRestore();
    // Longer than any save has to be quiet.
    await pause(6000);
    // A look every 3 s and 2 s of quiet come to 5 s, so an unwanted upload would have begun within
    // the 6 s of waiting.
    expect(sent).toEqual(expected);
    for (const each of [path, other]) {
      localEditWatcher.cancelWatch(each);
      await editedCopies.forget(each);
    }
  },
);
