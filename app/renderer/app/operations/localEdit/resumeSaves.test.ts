// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { expect, it } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import { registerManager } from '@features/transfers';
import { editedCopies } from './editedCopies';
import { resumeSaves } from './resumeSaves';

it.each<[string, { safebox?: true }, boolean, unknown[]]>([
  ['of the drive that has got another name', {}, false, []],
  ['of the safebox that has got another name', { safebox: true }, false, []],
  ['of the safebox that was left', { safebox: true }, true, [['/edits/1/letter.txt']]],
])(
  'deletes no file but the very copy: one %s',
  async (_which, downloadContext, isThere, deleted) => {
    const stored = { size: 1, lastModified: 1 };
    const { calls } = startTestWindow({
      'download.setTotalCallback': () => {},
      'fs.fileLookup_': () =>
        isThere ? Promise.resolve([stored]) : Promise.reject(new Error('ENOENT')),
      'fs.deleteFile': () => Promise.resolve(),
    });
    registerManager();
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
    const deletions = calls.filter(([member]) => member.startsWith('fs.delete'));
    expect(deletions.map(([, ...paths]) => paths)).toEqual(deleted);
  },
);
