// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { expect, it } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import { registerManager } from '@features/transfers';
import { editedCopies } from './editedCopies';
import { resumeSaves } from './resumeSaves';

it('deletes nothing that the program of a document has left under another name', async () => {
  const { calls } = startTestWindow({
    'download.setTotalCallback': () => {},
    'env.localEditPath': '/edits',
    'fs.fileLookup_': () => Promise.reject(new Error('ENOENT')),
    'fs.deleteFolderRecursive': () => Promise.resolve(),
  });
  registerManager();
  await editedCopies.keep({
    path: '/edits/1/letter.txt',
    opened: Date.now(),
    file: { file_id: 'letter', filename: 'letter.txt', pdir_key: 'top', ppdir_key: 'root' },
    space: { alias: 'disk', uploadContext: { category: 'disk' }, downloadContext: {} },
    stored: { size: 1, lastModified: 1 },
    sha1: 'known',
  });
  await resumeSaves();
  expect(await editedCopies.all()).toEqual([]);
  expect(calls.map(([member]) => member)).not.toContain('fs.deleteFolderRecursive');
});
