// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { createApp, shallowRef } from 'vue';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import type { FileNode } from '@shared/model/fileNode';
import { useSelectionMenus } from './selectionMenus';

it('carries out an entry for the items whose menu it is, whatever is selected by then', async () => {
  startTestWindow();
  const [pressed, located] = [[{}], [{}]] as FileNode[][];
  const selected = shallowRef(pressed!);
  const run = vi.fn();
  const entries = () => [{ name: '删除', method: 'remove' }];
  const options = {
    alias: 'disk',
    selected,
    menuItems: entries,
    toolbarItems: entries,
    run,
  } as const;
  // `runWithContext` lets `inject` find what the app provides, the store included, although no
  // component is being set up.
  const menus = createApp({})
    .use(store)
    .runWithContext(() => useSelectionMenus(options));
  menus.itemContextmenu({ x: 0, y: 0 });
  // Replaces the selection while the menu is open. `itemContextmenu` took its items when it was
  // called, so the click below still hands over those and not the value read at that moment.
  selected.value = located!;
  await flushPromises();
  document.querySelector<HTMLElement>('[role="menuitem"]')!.click();
  expect(run).toHaveBeenCalledExactlyOnceWith(entries()[0], pressed);
});
