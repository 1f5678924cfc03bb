// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { FileNode } from '@shared/model/fileNode';
import { driveSpace } from '@shared/spaces';
import { zvToast, type ToastOptions } from '@shared/ui';
import MoveToDialog from './MoveToDialog.vue';

it('offers to unpack beside the archive as long as it is open', async () => {
  // The toast is replaced, so the test itself plays the user who clicks its action.
  const say = vi.spyOn(zvToast, 'error').mockReturnValue(undefined);
  const rootNode = new FileNode({ dir_key: 'top', dir_name: 'top' });
  rootNode.setLoadDone(true);
  // The archive already lies in `top`, the folder that the dialog starts with. The primary button
  // therefore raises an error with an offer, and only the offer's action emits `move`.
  const archive = new FileNode({ file_id: 'a', pdir_key: 'top', filename: 'a.zip' });
  const dialog = mount(MoveToDialog, {
    props: { space: driveSpace, rootNode, fileNodes: [archive], dirCheck: false },
  });
  await dialog.get('.is-primary').trigger('click');
  const offer = say.mock.calls[0]![0] as ToastOptions;
  offer.actionClick!();
  expect(dialog.emitted('move')).toEqual([[rootNode]]);

  const ended = vi.fn();
  void offer.until!.then(ended);
  // Lets waiting callbacks run first. Otherwise the next check would pass even if `until` had
  // settled too early.
  await flushPromises();
  expect(ended).not.toHaveBeenCalled();
  dialog.unmount();
  await flushPromises();
  expect(ended).toHaveBeenCalled();
});
