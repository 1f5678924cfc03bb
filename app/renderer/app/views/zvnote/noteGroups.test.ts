// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { noteModule } from '@features/notes';
import { ModelService } from '@features/notes/modelService';
import { OwnNote } from '@features/notes/ownNote';
import { zvToast } from '@shared/ui';
import ZvNoteGroup from './ZvNoteGroup.vue';
import ZvNoteMoveGroup from './ZvNoteMoveGroup.vue';

/** Makes the groups that were asked for, oldest first. */
let made: (() => void)[];
let service: ModelService;
let said: unknown[];

afterEach(() => {
  store.unregisterModule('zvnote');
  store.unregisterModule('nav');
});
enableAutoUnmount(afterEach);
beforeEach(() => {
  made = [];
  said = [];
  vi.spyOn(zvToast, 'error').mockImplementation((text) => void said.push(text));
  service = new ModelService();
  startTestWindow({
    ...service.answers,
    'sdk.note.addNoteGroup': (group_name: string) =>
      new Promise((resolve) => {
        const group_id = 200 + made.length;
        made.push(() => {
          service.groups = [...service.groups, group_id];
          service.groupNames.set(group_id, group_name);
          resolve({ group_item: { group_id, group_name } });
        });
      }),
  });
  store.registerModule('zvnote', noteModule);
  store.registerModule('nav', { state: { curModAlias: 'zvnote' } } as never);
});

const show = (component: object, props = {}) =>
  mount(component, { props, global: { plugins: [store] }, attachTo: document.body });

it('goes to a new group, unless its maker is naming another one by then', async () => {
  const groups = show(ZvNoteGroup);
  await groups.get('.note-groups-head').trigger('click');
  const startNaming = async (name: string) => {
    await groups.get('[aria-label=新建笔记分组]').trigger('click');
    await groups.get('input').setValue(name);
  };
  const enter = () => groups.get('input').trigger('keydown', { key: 'Enter' });
  await startNaming('first');
  await enter();
  await startNaming('seco');
  made[0]!();
  await flushPromises();
  expect([groups.get('input').element.value, made.length]).toEqual(['seco', 1]);
  // A click beside the field hands the name over, too.
  await groups.get('[role=group]').trigger('pointerdown');
  groups.get('input').element.blur();
  await groups.get('[role=group]').trigger('click');
  made[1]!();
  await flushPromises();
  expect(groups.get('.note-groups-head').text()).toContain('seco');
});

it.each([
  ['a click into a note, to write there', 'textarea', undefined, '全部笔记'],
  ['a click beside the menu, which closes', 'div', undefined, 'new'],
  ['the choice of another group, which stays', 'div', '最近删除', '最近删除'],
])('names a new group by %s', async (_, beside, chosen, shown) => {
  const groups = show(ZvNoteGroup);
  const head = groups.get('.note-groups-head');
  await head.trigger('click');
  await groups.get('[aria-label=新建笔记分组]').trigger('click');
  await groups.get('input').setValue('new');
  const clicked = document.body.appendChild(document.createElement(beside));
  clicked.dispatchEvent(new Event('mousedown', { bubbles: true }));
  groups.get('input').element.blur();
  clicked.focus();
  clicked.click();
  await flushPromises();
  if (chosen) {
    await head.trigger('click');
    const entries = groups.findAll('.zv-menu-item');
    await entries.find((each) => each.text().includes(chosen))!.trigger('click');
  }
  made[0]!();
  await flushPromises();
  expect(head.text()).toContain(shown);
});

it('chooses for a note the group that was added last, whichever is made first', async () => {
  const dialog = show(ZvNoteMoveGroup, { curNoteNode: { getGroupId: () => 1 } });
  const chosen = () =>
    dialog
      .findAll('label')
      .find((each) => each.find(':checked').exists())
      ?.text();
  for (const name of ['first', 'second']) {
    await dialog.get('.zv-dialog-link').trigger('click');
    await dialog.get('input:not([type])').setValue(name);
    await dialog.get('input:not([type])').trigger('keydown', { key: 'Enter' });
  }
  for (const make of made) {
    make();
    await flushPromises();
  }
  expect(chosen()).toContain('second');
  // The next Enter moves the note there.
  expect(document.activeElement).toBe(dialog.get(':checked').element);
});

it('keeps the field of a group that another machine deletes while its name is typed', async () => {
  await store.dispatch('zvnote/catchUp');
  const groups = show(ZvNoteGroup);
  await groups.get('.note-groups-head').trigger('click');
  await groups.get('[title=编辑]').trigger('click');
  const field = groups.get('input');
  await field.setValue('Jour');
  service.groups = [1];
  await store.dispatch('zvnote/catchUp');
  await flushPromises();
  expect(document.activeElement).toBe(field.element);
  await field.setValue('Journal');
  await field.trigger('keydown', { key: 'Enter' });
  await vi.waitFor(() => expect(said).toHaveLength(1));
  expect(groups.find('[title=编辑]').exists()).toBe(false);
});

it('offers no other try to move a note into a group that has gone', async () => {
  const note = new OwnNote({ note_basic_info: { note_id: service.add('text'), group_id: 1 } });
  await store.dispatch('zvnote/catchUp');
  const dialog = show(ZvNoteMoveGroup, { curNoteNode: note });
  await dialog.findAll('input')[1]!.setValue();
  service.groups = [1];
  await dialog.get('.is-primary').trigger('click');
  await vi.waitFor(() => expect(dialog.get('.is-primary').attributes('disabled')).toBeDefined());
  expect(said).toEqual(['移动分组失败，请重新尝试！']);
});
