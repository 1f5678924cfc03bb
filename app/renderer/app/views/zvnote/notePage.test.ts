// @vitest-environment happy-dom
import { mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { noteModule } from '@features/notes';
import { ModelService } from '@features/notes/modelService';
import ZvNotePage from './ZvNotePage.vue';

vi.mock('./editors', () => ({ ZvMarkdown: () => null, ZvNoteEditor: () => null }));

it.each([
  ['a double click', [1, 2]],
  ['two presses of Enter', [0, 0]],
])('restores one note alone by %s', async (_case, details) => {
  const service = new ModelService();
  startTestWindow(service.answers);
  for (const text of ['one', 'two', 'three']) service.add(text);
  for (const note of service.notes.values()) note.isDeleted = true;
  store.registerModule('zvnote', noteModule);
  store.registerModule('nav', { state: { curModAlias: 'note' } } as never);
  const header = document.body.appendChild(document.createElement('header'));
  header.id = '_mod_act_bar4';
  const stubs = ['ZvNoteGroup', 'ZvNoteList'];
  const page = mount(ZvNotePage, { global: { plugins: [store], stubs }, attachTo: document.body });
  await store.dispatch('zvnote/switchGroup', -1);

  const first = store.state.zvnote!.curEditNoteNode;
  const button = () => header.querySelector<HTMLElement>('.zv-toolbar button')!;
  button().focus();
  for (const detail of details) {
    const click = new MouseEvent('click', { detail, bubbles: true, cancelable: true });
    Object.defineProperty(click, 'timeStamp', { value: detail * 150 });
    (detail ? button() : document.activeElement!).dispatchEvent(click);
    await expect.poll(() => store.state.zvnote!.curEditNoteNode).not.toBe(first);
    await expect.poll(() => store.state.zvnote!.opening).toBeNull();
  }
  await store.dispatch('zvnote/refresh');
  expect(service.liveTexts()).toEqual(['three']);
  page.unmount();
  header.remove();
});
