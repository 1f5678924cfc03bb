// @vitest-environment happy-dom
import { enableAutoUnmount, mount } from '@vue/test-utils';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { noteModule } from '@features/notes';
import { ModelService } from '@features/notes/modelService';
import ZvNoteList from './ZvNoteList.vue';

let service: ModelService;

afterEach(() => store.unregisterModule('zvnote'));
enableAutoUnmount(afterEach);
beforeEach(() => {
  service = new ModelService();
  startTestWindow(service.answers);
  store.registerModule('zvnote', noteModule);
});

it.each([
  ['deleted notes by the page, each time that its end is reached', -1, 100, [20, 40, 80, 100]],
  ['many notes of a group in a few steps', 0, 1000, [60, 180, 420, 900, 1000]],
])('shows %s', async (_, group, stored, shown) => {
  for (let count = 0; count < stored; count += 1) service.add(`n${count}`);
  for (const note of service.notes.values()) note.isDeleted = group < 0;
  const list = mount(ZvNoteList, {
    global: { plugins: [store] },
    attrs: { style: 'overflow-y: auto' },
    attachTo: document.body,
  });
  void store.dispatch('zvnote/switchGroup', group);
  for (const count of shown) {
    await expect.poll(() => list.findAll('[role=option]').length).toBe(count);
    await list.trigger('scroll');
  }
});
