// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { noteModule } from '@features/notes';
import { ModelService } from '@features/notes/modelService';
import ZvNotePage from './ZvNotePage.vue';

vi.mock('./editors', () => ({ ZvMarkdown: () => null, ZvNoteEditor: () => null }));

it('restores one note alone by a double click', async () => {
  const service = new ModelService();
  startTestWindow(service.answers);
  for (const text of ['one', 'two', 'three']) service.add(text);
  for (const note of service.notes.values()) note.isDeleted = true;
  store.registerModule('zvnote', noteModule);
  store.registerModule('nav', { state: { curModAlias: 'note' } } as never);
  const header = document.body.appendChild(document.createElement('header'));
  header.id = '_mod_act_bar4';
  const stubs = ['ZvNoteGroup', 'ZvNoteList'];
  mount(ZvNotePage, { global: { plugins: [store], stubs }, attachTo: document.body });
  await store.dispatch('zvnote/switchGroup', -1);

  const first = store.state.zvnote!.curEditNoteNode;
  for (const detail of [1, 2]) {
    const click = new MouseEvent('click', { detail, bubbles: true, cancelable: true });
    Object.defineProperty(click, 'timeStamp', { value: detail * 150 });
    header.querySelector('.zv-toolbar button')!.dispatchEvent(click);
    await expect.poll(() => store.state.zvnote!.curEditNoteNode).not.toBe(first);
    await expect.poll(() => store.state.zvnote!.opening).toBeNull();
  }
  await store.dispatch('zvnote/refresh');
  expect(service.liveTexts()).toEqual(['three']);
});
