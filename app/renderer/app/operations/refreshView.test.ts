// @vitest-environment happy-dom
import { expect, it, onTestFinished, vi } from 'vitest';
import { store } from '@core/store';
import { placeIn, startTestWindow } from '@core/testWindow';
import { resultCodes } from '@protocol/resultCodes';
import { FileNode } from '@shared/model/fileNode';
import { zvConfirm, zvToast } from '@shared/ui';
import { operator } from './index';

const { fileGone, folderGone, inboxGone } = resultCodes;

// Each row names the view, the operator method, the code of the refusal and the one store action
// that must follow. `refreshView` would dispatch `refresh` for 'recent', so the `location` row
// expects something else there.
it.each([
  ['search', 'submitRename', fileGone, 'catchUp'],
  ['recent', 'location', folderGone, 'catchUp'],
  ['recent', 'shareEdit', fileGone, 'refresh'],
  ['disk', 'closeInbox', inboxGone, 'refresh'],
] as const)('has %s follow once %s is refused with %i', async (mod, method, ret, expected) => {
  const refuse = () => Promise.reject({ ret, msg: 'gone' });
  startTestWindow({
    'sdk.disk.modifyFile': refuse,
    'sdk.disk.fetchDirPath': refuse,
    'relq.invoke': refuse,
  });
  vi.spyOn(zvToast, 'error').mockReturnValue();
  // Agrees at once, so a method that asks first goes on to its refused request.
  vi.spyOn(zvConfirm, 'info').mockImplementation(({ ok }) => void ok?.());
  const actions = { refresh: vi.fn(), catchUp: vi.fn() };
  // Puts spies where `store.view(mod).dispatch` looks for the view's actions. The module goes
  // again afterwards, since 'recent' is registered by two rows.
  store.registerModule(mod, { namespaced: true, actions } as never);
  onTestFinished(() => store.unregisterModule(mod));

  const item = new FileNode({ file_id: 'a', filename: 'a.docx', pdir_key: 'work' });
  // `submitRename` sends nothing when the typed name equals the old one.
  item.setTempname('b.docx');
  void operator[method]!([item], placeIn(mod));
  await vi.waitFor(() => expect(actions[expected]).toHaveBeenCalledOnce());
});
