// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import { FileNode } from '@shared/model/fileNode';
import { showAsked } from '@shared/requests/asked';
import { processors } from './processors';

it('makes the folder that two uploads need for both, and leaves it to their list to show that', async () => {
  startTestWindow({ 'sdk.disk.createDirReqRsp': async () => ({ dir_key: 'made' }) });
  const shown = vi.fn();
  showAsked(shown);
  const task = { getParent: () => undefined } as never;
  // As long as the folder can be made, the disk processor asks a task only for its parent, so this
  // stub is enough.
  const make = () =>
    processors.disk.createDir!(task, new FileNode({ dir_key: '', dir_name: 'a' }), false);
  expect(await Promise.all([make(), make()])).toEqual([{ dir_key: 'made' }, { dir_key: 'made' }]);
  // The request runs inside `unasked`, so the callback given to `showAsked` stays silent.
  expect(shown).not.toHaveBeenCalled();
});
