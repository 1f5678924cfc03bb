// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils';
import { expect, it, onTestFinished } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { ShareLinkNode } from '@shared/model/shareLinkNode';
import { TeamNode } from '@features/team';
import { runLinkEntry } from './teamShareMenus';

it('shows the settings that were still being sent when their dialog was opened again', async () => {
  let answer = () => {};
  startTestWindow({
    'relq.invoke': ({ data }: { data: object }) =>
      new Promise<object>((resolve) => (answer = () => resolve(data))),
  });
  const team = { curTeamNode: new TeamNode({ team_uin: 1, dir_key: 'top' }) };
  store.registerModule('nav', { state: { curModAlias: 'teamShare' } } as never);
  store.registerModule('team', { state: team } as never);
  onTestFinished(() => {
    store.unregisterModule('nav');
    store.unregisterModule('team');
  });
  store.state.control.diskMode = 'team';

  const link = new ShareLinkNode({ share_key: 'key', share_name: 'plans' });
  const open = async () => {
    runLinkEntry({ name: '', method: 'setting' }, [link]);
    await flushPromises();
  };
  const dialog = () => document.querySelector('[role=dialog]');
  const press = (name: string) =>
    [...dialog()!.querySelectorAll('button')].find((each) => each.textContent === name)!.click();
  const secrecy = () => dialog()?.querySelector<HTMLInputElement>('input[type=checkbox]');
  await open();
  await expect.poll(secrecy).toBeTruthy();
  secrecy()!.click();
  press('确定');
  press('取消');
  await flushPromises();
  await open();
  expect(dialog()).toBeNull();
  answer();
  await expect.poll(() => secrecy()?.checked).toBe(true);
});
