// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { noteModule } from '@features/notes';
import { ModelService } from '@features/notes/modelService';
import ZvNoteList from './ZvNoteList.vue';

it('shows more deleted notes each time that its end is reached', async () => {
  const service = new ModelService();
  startTestWindow(service.answers);
  for (let count = 0; count < 100; count += 1) service.add(`n${count}`);
  for (const note of service.notes.values()) note.isDeleted = true;
  store.registerModule('zvnote', noteModule);
  const list = mount(ZvNoteList, {
    global: { plugins: [store] },
    attrs: { style: 'overflow-y: auto' },
    attachTo: document.body,
  });
  void store.dispatch('zvnote/switchGroup', -1);
  for (const count of [20, 40, 60, 80, 100]) {
    await expect.poll(() => list.findAll('[role=option]').length).toBe(count);
    await list.trigger('scroll');
  }
});
