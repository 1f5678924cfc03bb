// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { resultCodes, resultText } from '@protocol/resultCodes';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { ShareLinkNode } from '@shared/model/shareLinkNode';
import { zvToast } from '@shared/ui';
import { TeamNode } from '@features/team';
import { runLinkEntry } from './teamShareMenus';
import { teamShareModule } from './teamShareModule';

/**
 * Registered once for all tests here. The modules nav and team are bare states, with no more than
 * the current view and team.
 */
const team = new TeamNode({ team_uin: 1, dir_key: 'top' });
store.registerModule('nav', { state: { curModAlias: 'teamShare' } } as never);
store.registerModule('team', { state: { curTeamNode: team } } as never);
store.registerModule('teamShare', teamShareModule);

/**
 * Looked up in the whole document, since runLinkEntry opens the dialog and the test has no wrapper
 * for it.
 */
const dialog = () => document.querySelector('[role=dialog]');
const press = (name: string) =>
  [...dialog()!.querySelectorAll('button')].find((each) => each.textContent === name)!.click();

it('shows the settings that were still being sent when their dialog was opened again', async () => {
  // Each request stays open until answer is called, and then gets back the data it sent. This lets
  // the test close and reopen the dialog while the change is still on its way.
  let answer = () => {};
  startTestWindow({
    'relq.invoke': ({ data }: { data: object }) =>
      new Promise<object>((resolve) => (answer = () => resolve(data))),
  });
  store.state.control.diskMode = 'team';
  const link = new ShareLinkNode({ share_key: 'key', share_name: 'plans' });
  const open = async () => {
    runLinkEntry({ name: '', method: 'setting' }, [link]);
    await flushPromises();
  };
  const secrecy = () => dialog()?.querySelector<HTMLInputElement>('input[type=checkbox]');
  await open();
  await expect.poll(secrecy).toBeTruthy();
  secrecy()!.click();
  // The first press sends the ticked box, the second closes the dialog without waiting for the
  // answer.
  press('确定');
  press('取消');
  await flushPromises();
  await open();
  // The second opening waits for the request under way, so there is no dialog yet.
  expect(dialog()).toBeNull();
  // Now the change is confirmed and written to the link, and the waiting dialog opens with the box
  // ticked.
  answer();
  await expect.poll(() => secrecy()?.checked).toBe(true);
  press('取消');
});

it.each(['setting', 'record'] as const)(
  'no longer lists a link that another manager has cancelled, once its %s has told so',
  async (method) => {
    // Every call of relq.invoke is refused with this, whichever dialog makes it.
    const gone = { ret: resultCodes.shareGone, msg: resultText(resultCodes.shareGone) };
    let links = [{ share_key: 'key', share_name: 'plans' }];
    startTestWindow({
      'sdk.disk.fetchShareLinkList': async () => ({ item: links, total: links.length, done: true }),
      'relq.invoke': () => Promise.reject(gone),
    });
    store.state.control.diskMode = 'team';
    const told = vi.spyOn(zvToast, 'error').mockReset();
    store.commit('teamShare/setCurTeamNode', team);
    await store.dispatch('teamShare/loadShares');
    const listed = () => store.state.teamShare!.links!.getKidNodes();
    // The server has lost the link from here on, while the module still lists it until it catches
    // up.
    links = [];

    runLinkEntry({ name: '', method }, listed());
    await expect.poll(dialog).toBeTruthy();
    // The settings meet the refusal when they are sent, the record as soon as its dialog asks for
    // the visitors. The record dialog must then be closed by hand, because the list catches up
    // after that.
    if (method === 'setting') press('确定');
    // The one call expected also rules out that the same refusal is told twice.
    await expect.poll(() => told.mock.calls).toEqual([[gone.msg]]);
    if (method === 'record') dialog()!.querySelector<HTMLElement>('[aria-label=关闭弹窗]')!.click();
    await expect.poll(listed).toEqual([]);
  },
);
