// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { startTestWindow } from '@core/testWindow';
import type { ShareDirNode } from '@shared/model/shareDirNode';
import ZvChooseSharedirDialog from './ZvChooseSharedirDialog.vue';

const group = (name: string) => ({ dir_item: { dir_key: name, dir_name: name } });
/** Makes the groups that were asked for, oldest first. */
let made: (() => void)[];

enableAutoUnmount(afterEach);
beforeEach(() => {
  made = [];
  // The list of groups is answered at once. Any other call waits until the test runs its entry in
  // `made`, so a group can stay in the making.
  startTestWindow({
    'relq.invoke': ({ name, data }: { name: string; data: { dir_name: string } }) =>
      name === 'ShareDirDirList'
        ? Promise.resolve({ dir_list: [group('home'), group('trip')] })
        : new Promise((resolve) => made.push(() => resolve({ dir: group(data.dir_name) }))),
  });
});

async function showDialog() {
  const props = { userInfo: { nickname: 'mira' } };
  const dialog = mount(ZvChooseSharedirDialog, { props, attachTo: document.body });
  await flushPromises();
  return {
    dialog,
    // Returns while the service still owes its answer.
    async add(name: string) {
      await dialog.get('.zv-dialog-link').trigger('click');
      await dialog.get('input').setValue(name);
      await dialog.get('input').trigger('keydown', { key: 'Enter' });
    },
    // `place` counts the requests in order of sending, from 0.
    async make(place: number) {
      made[place]!();
      await flushPromises();
    },
    // Gives the names from all submits so far, or undefined when there was none.
    async submit() {
      await dialog.get('.is-primary').trigger('click');
      return dialog.emitted<[ShareDirNode]>('submit')?.map(([chosen]) => chosen.getName());
    },
  };
}

it('takes the group that was ticked while a new one was being made', async () => {
  const { dialog, add, make, submit } = await showDialog();
  await add('friends');
  await dialog.findAll('[role=radio]')[1]!.trigger('click');
  expect(await submit()).toEqual(['trip']);
  await make(0);
  // The second `trip` comes from the second press: `friends`, though made by now, didn't take the
  // choice away.
  expect(await submit()).toEqual(['trip', 'trip']);
});

it('takes the new group that was named last, and leaves its field alone when another is made', async () => {
  const { dialog, add, make, submit } = await showDialog();
  await add('friends');
  await add('family');
  await make(0);
  expect(dialog.get('input').element.value).toBe('family');
  // The chosen group isn't made yet, so the press submits nothing for now.
  expect(await submit()).toBeUndefined();
  await make(1);
  // The earlier press is carried out once `family` exists; no second one is needed.
  expect(dialog.emitted<[ShareDirNode]>('submit')![0]![0].getName()).toBe('family');
});
