// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { afterEach, expect, it, onTestFinished } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { useLinkPassword } from '@features/share/linkPassword';
import { resultCodes } from '@protocol/resultCodes';
import { watchClipboard } from '@shared/base/testClipboard';
import { ShareLinkNode } from '@shared/model/shareLinkNode';
import { choicesUnderWay } from '@shared/requests/choose';
import { copyLink } from '../recipe';
import { runLinkEntry } from './shareMenus';
import { shareModule } from './shareModule';
import ZvSharePwdDialog from './ZvSharePwdDialog.vue';

// The module's state function runs again at the next registration, so the links of one test don't
// show up in another.
afterEach(() => store.unregisterModule('share'));

it('lists the links anew without taking the user back to the first page', async () => {
  // 70 has to be more than two pages, or the last loadMoreShares would have nothing left to add.
  const all = Array.from({ length: 70 }, (_, id) => ({ share_key: `s${id}` }));
  startTestWindow({
    'sdk.disk.fetchShareLinkList': ({ offset, size }: { offset: number; size: number }) => {
      // With offset 60 and size 20, say, ten links come back, and done is true because 80 >= 70.
      const item = all.slice(offset, offset + size);
      return Promise.resolve({ item, total: all.length, done: offset + size >= all.length });
    },
  });
  store.registerModule('share', shareModule);
  await store.dispatch('share/loadShares');
  await store.dispatch('share/loadMoreShares');
  const { links } = store.state.share!;
  // The length after two loads. Listing anew must bring back as many, not just the first page.
  const shown = links.getKidNodes().length;
  await store.dispatch('share/loadShares');
  expect(links.getKidNodes()).toHaveLength(shown);
  await store.dispatch('share/loadMoreShares');
  expect(links.getKidNodes().length).toBeGreaterThan(shown);
});

it('shows the password that holds after a failure, and asks for none once the link was cancelled elsewhere', async () => {
  const item = [{ share_key: 'kept' }, { share_key: 'cancelled' }];
  // The stub reads this at each call, so the assignment further down turns the same refusal into
  // shareGone.
  let ret = 1;
  startTestWindow({
    'sdk.disk.fetchShareLinkList': () => Promise.resolve({ item, total: 2, done: true }),
    'sdk.disk.addSharePassword': () => Promise.reject({ ret, msg: 'refused' }),
    'relq.invoke': () => Promise.resolve({ pwd: 'before' }),
  });
  store.registerModule('share', shareModule);
  await store.dispatch('share/loadShares');
  const { links } = store.state.share!;
  const shareNode = links.getKidNodes()[1]!;
  const createPwd = () => store.dispatch('share/createPwd', { shareNode, password: 'secret' });
  // Not awaited yet, since choicesUnderWay.save() has to meet the change while it is still in
  // line.
  const isSet = createPwd();
  // Who quits now is asked whether they do without it.
  expect(await choicesUnderWay.save()).toBe(false);
  // An ordinary failure answers false, and the node then holds what the service reports, 'before',
  // instead of the refused 'secret'.
  expect([await isSet, shareNode.getSharePwd()]).toEqual([false, 'before']);
  ret = resultCodes.shareGone;
  // True although the request failed: with the link gone nothing is left to change, and it drops
  // out of the list.
  expect(await createPwd()).toBe(true);
  expect(links.getKidNodes().map((link) => link.getShareKey())).toEqual(['kept']);
});

it('copies no password of which nobody knows whether it holds', async () => {
  // While this is true the look at the service fails as well, so it stays open whether 'before' or
  // 'secret' holds.
  let isAway = true;
  startTestWindow({
    'sdk.disk.modifySharePassword': () => Promise.reject({ ret: -1, msg: 'lost' }),
    'relq.invoke': async () => {
      if (isAway) throw { ret: -1, msg: 'away' };
      return { pwd: 'held' };
    },
  });
  store.registerModule('share', shareModule);
  const copied = watchClipboard();
  const shareNode = new ShareLinkNode({ share_key: 'unsure', share_pwd: 'before', type: 0 });
  await store.dispatch('share/modifyPwd', { shareNode, password: 'secret' });
  await copyLink(shareNode);
  // The lost request may have been carried out all the same, so a link copied with either password
  // could turn out wrong.
  expect(copied).toEqual([]);
  // From here on the service answers, and the copied text carries the password that it reports.
  isAway = false;
  await copyLink(shareNode);
  expect(copied).toEqual([expect.stringContaining('held')]);
});

it.each([
  [
    'its dialog was opened again',
    (shareNode: ShareLinkNode) =>
      void store.dispatch('share/createPwd', { shareNode, password: 'secret' }),
  ],
  [
    'the dialog of the new link was closed',
    (shareNode: ShareLinkNode) => {
      // 'key' is the share key of the node below, and the callback commits share/protect just as
      // the store's own actions do.
      const { pwd, add, commit } = useLinkPassword('key', (password) =>
        store.commit('share/protect', { shareNode, password }),
      );
      add();
      pwd.value = 'abc123';
      commit();
    },
  ],
])('shows and copies the password that was still being sent when %s', async (_case, protect) => {
  // One entry for each request that has been sent and not answered. The loop below lets them go
  // one by one.
  const answers: (() => void)[] = [];
  const hold = () => new Promise<object>((resolve) => answers.push(() => resolve({})));
  startTestWindow({
    'sdk.disk.addSharePassword': hold,
    'sdk.disk.modifySharePassword': hold,
    'relq.invoke': async () => ({ pwd: shareNode.getSharePwd() }),
  });
  store.registerModule('share', shareModule);
  store.registerModule('nav', { state: { curModAlias: 'share' } } as never);
  onTestFinished(() => store.unregisterModule('nav'));
  // The relq.invoke stub above reads this constant only when it is called, which is after this
  // line has run.
  const shareNode = new ShareLinkNode({ share_key: 'key' });
  protect(shareNode);
  await flushPromises();
  // A second node with the same share key, as a new listing brings it. The password was sent for
  // shareNode, so share/protect has to find this one by its id.
  const listedAnew = new ShareLinkNode({ share_key: 'key' });
  store.commit('share/unshift', listedAnew);
  const copied = watchClipboard();
  runLinkEntry({ name: '', method: 'copy' }, [listedAnew]);
  runLinkEntry({ name: '', method: 'password' }, [listedAnew]);
  await flushPromises();
  const field = () => document.querySelector<HTMLInputElement>('[role=dialog] input');
  // An answer may set off the next request, so the loop goes on until none is held. Up to the last
  // answer neither the dialog nor the clipboard may show a password.
  while (answers.length > 0) {
    expect(field()).toBeNull();
    expect(copied).toEqual([]);
    answers.shift()!();
    await flushPromises();
  }
  expect(field()?.value).toBe(shareNode.getSharePwd());
  expect(listedAnew.isSecret()).toBe(true);
  expect(copied).toEqual([expect.stringContaining(shareNode.getSharePwd())]);
  // The dialog hangs in the document itself. Left open, its field would be found by the next case,
  // which expects none at first.
  document.querySelector<HTMLElement>('[aria-label=关闭弹窗]')!.click();
});

it('leaves the dialog open for a password that is typed while the one before is removed', async () => {
  // hold puts the resolver of the latest request here, so answer() lets go the removal that was
  // clicked last.
  let answer = () => {};
  const hold = () => new Promise<object>((resolve) => (answer = () => resolve({})));
  startTestWindow({ 'sdk.disk.deleteSharePassword': hold });
  store.registerModule('share', shareModule);
  const shareNode = new ShareLinkNode({ share_key: 'typed', share_pwd: 'before', type: 0 });
  const dialog = mount(ZvSharePwdDialog, { props: { shareNode } });
  const remove = async (typed?: string) => {
    await dialog.get('.zv-dialog-link').trigger('click');
    await flushPromises();
    // Typed between the click and the answer, which is the moment this test is about.
    if (typed) await dialog.get('input').setValue(typed);
    answer();
    await flushPromises();
  };
  await remove('abc123');
  expect(dialog.emitted('close')).toBeUndefined();
  // Nothing is typed during this second removal, so its answer closes the dialog, and does so
  // once.
  await remove();
  expect(dialog.emitted('close')).toHaveLength(1);
});
