// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { enableAutoUnmount, mount } from '@vue/test-utils';
import { afterAll, afterEach, expect, it } from 'vitest';
import { nextTick } from 'vue';
import { store } from '@core/store';
import { comeToRest, startTestWindow } from '@core/testWindow';
import { registerManager } from '@features/transfers';
import { navModule } from '@frame/navModule';
import { FileNode } from '@shared/model/fileNode';
import { zvDownload } from '@transfer/download';
import { groupTasks } from './taskGroups';
import { taskCommands, toolbarCommands } from './taskMenus';
import ZvManager from './ZvManager.vue';

enableAutoUnmount(afterEach);
afterAll(comeToRest);

it('shows to a user who is in, is walked by keyboard, and the next task has it when one is taken out', async () => {
  // The refused file check makes the three downloads fail. The service lists one offline task and
  // answers all else with 25707, which the last step of the test relies on.
  startTestWindow({
    'sdk.user.fetchUserConfig': async () => ({}),
    'download.setTotalCallback': () => {},
    'download.discardDownload': () => {},
    'download.forgetDownloads': () => {},
    'sdk.disk.checkDownloadFile': () => Promise.reject({ ret: 1020, msg: 'gone' }),
    'relq.invoke': ({ name }: { name: string }) =>
      name === 'OdGetTaskList'
        ? Promise.resolve({ task_list: [{ task_id: '9', task_name: 'far.zip' }] })
        : Promise.reject({ ret: 25707, msg: 'locked' }),
  });
  store.registerModule('nav', navModule);
  registerManager();
  Object.assign(store.state.nav, { curModAlias: store.state.manager!.modAlias });
  const nodes = ['a', 'b', 'c'].map((name) => new FileNode({ file_id: name, filename: name }));
  store.commit('manager/addTasks', zvDownload.submitDownload('/to', nodes));
  await expect.poll(() => store.getters['manager/managerState']).toBe('error');
  document.body.innerHTML = '<div id="_mod_act_bar4"></div>';
  const page = mount(ZvManager, { global: { plugins: [store] }, attachTo: document.body });
  // The three failed tasks are in the store already, but the page shows none of them until the
  // user's data counts as loaded.
  expect(page.text()).toBe('当前没有任务记录');
  store.commit('userInfo/setLoaded', true);
  await nextTick();
  const list = page.get('.task-list');
  const press = (key: string) => list.trigger('keydown', { key });
  const current = () => page.findAll('.is-current .task-name').map((name) => name.text());

  // The test environment does no layout, so the list gets its height and scroll position by hand.
  // They are configurable so that they can be deleted again, which brings the environment's own
  // values back.
  const showOneRow = (scrollTop: number) =>
    Object.defineProperties(list.element, {
      clientHeight: { value: 60, configurable: true },
      scrollTop: { value: scrollTop, writable: true, configurable: true },
    });
  // The wheel has led to the last one before any key.
  showOneRow(120);
  await press('ArrowDown');
  expect(current()).toEqual(['c']);
  Reflect.deleteProperty(list.element, 'clientHeight');
  await press('ArrowUp');
  expect(current()).toEqual(['b']);
  // The list names its current row by id for screen readers.
  expect(list.attributes('aria-activedescendant')).toBe(page.get('.is-current').attributes('id'));
  // The key just opens the question: `b` stays current until the answer is given.
  await press('Delete');
  expect(current()).toEqual(['b']);
  const question = document.querySelector('[role=dialog]')!;
  expect(question.textContent).toContain('b');
  [...question.querySelectorAll('button')]
    .find(({ textContent }) => textContent === '确定')!
    .click();
  // Of `a`, `b` and `c` the middle one has gone, and the row that followed it becomes current.
  await expect.poll(current).toEqual(['c']);
  await press('Home');
  expect(current()).toEqual(['a']);
  // Pressing the mouse on the list itself leaves no row current, so the menu key has nothing to
  // open a menu for. Home picks a row again.
  await list.trigger('mousedown');
  await press('ContextMenu');
  expect(document.querySelector('.zv-contextmenu')).toBeNull();
  await press('Home');
  await press('ContextMenu');
  expect(document.querySelector('.zv-contextmenu')?.textContent).toContain('重试');

  showOneRow(0);
  await press('End');
  // Going to the last row scrolls the list along, from 0 to 60.
  expect([current(), list.element.scrollTop]).toEqual([['c'], 60]);
  // The wheel takes it out of view.
  list.element.scrollTop = 0;
  // The current row is out of sight now, and a key must not delete what the user can't see.
  await press('Delete');
  expect(document.querySelector('[role=dialog]')).toBeNull();
  // The walk starts anew from what is in view, instead of going on from `c`.
  await press('ArrowDown');
  expect(current()).toEqual(['a']);
  Reflect.deleteProperty(list.element, 'clientHeight');

  await store.dispatch('manager/loadOfflineTasks', true);
  await press('Home');
  // The limit makes the test fail instead of running forever if the row never turns up.
  for (let steps = 0; steps < 20 && current()[0] !== 'far.zip'; steps++) await press('ArrowDown');
  await press('Delete');
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('far.zip');
  const { offlineTaskQueue: offline } = store.state.manager!;
  // An offline task can't be paused, and nothing here has failed or is done, so cancelling is all
  // that is left.
  expect(toolbarCommands(store, groupTasks(offline.getAllTasks())).map(({ name }) => name)).toEqual(
    ['取消全部'],
  );
  expect(taskCommands(store, offline.getAllTasks()[0]!).map(({ name }) => name)).toEqual([
    '取消任务',
  ]);
  // The task finishes while the question is still open. Confirming then closes the dialog but must
  // not take out the finished task, so the total stays 1.
  offline.getAllTasks()[0]!.changeState('done');
  [...document.querySelectorAll('[role=dialog] button')]
    .find(({ textContent }) => textContent === '确定')!
    .dispatchEvent(new MouseEvent('click', { bubbles: true }));
  await expect.poll(() => document.querySelector('[role=dialog]')).toBeNull();
  expect(offline.getTotal()).toBe(1);

  const hidden = new FileNode({ file_id: 'd', filename: 'd' });
  // A download from the safebox meets the refusal 25707, and the row has to give the locked
  // safebox as the reason.
  store.commit('manager/addTasks', zvDownload.submitDownload('/to', [hidden], { safebox: true }));
  await expect.poll(() => page.text()).toMatch(/下载错误 .* · 保险箱已锁定/);
});
