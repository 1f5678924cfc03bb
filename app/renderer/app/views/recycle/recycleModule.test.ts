// @vitest-environment happy-dom
import { flushPromises } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import type { DiskRecycleDirFileBatchRestoreMsgReq as Restore } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import type { FileNode } from '@shared/model/fileNode';
import { RecycleNode } from '@shared/model/recycleNode';
import { zvConfirm, zvToast } from '@shared/ui';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { runBatch } from '@operations/runBatch';
import { confirmRealRemove } from '../recipe/confirmRealRemove';
import { recycleModule } from './recycleModule';

// Half a day ago leaves 6.5 days, shown as 7, and 4.5 days ago leaves 2.5, shown as 3. Nine days
// ago would give -2, which is held at 0. A deletion time two days ahead of the clock would give 9,
// which is held at the full period of 7.
it.each([
  [0.5, 7],
  [4.5, 3],
  [9, 0],
  [-2, 7],
])('keeps what was deleted %d days ago for %d more of seven', (ago, left) => {
  const now = Date.UTC(2026, 0, 20);
  const node = new RecycleNode({ file_id: 'a', file_dtime: now - ago * 86_400_000 });
  expect(node.getDaysLeft(7, now)).toBe(left);
});

it('restores each item once, and keeps those that were refused or never reached', async () => {
  const file_list = Array.from({ length: 25 }, (_, id) => ({
    file_id: `f${id}`,
    filename: `f${id}`,
  }));
  let requests = 0;
  startTestWindow({
    'sdk.user.fetchUserConfig': () => Promise.resolve({}),
    'sdk.disk.fetchRecycleList': () =>
      Promise.resolve({
        dir_list: [{ dir_key: 'd', dir_name: 'd' }],
        file_list,
        finish_flag: true,
      }),
    'sdk.disk.restoreRecycleItem': (request: Restore) => {
      // The first two requests cover the folder `d` and `f0` to `f18`, 20 of the 26 items. The
      // third fails as a whole, so `f19` to `f24` get no answer of their own, unlike `f3`, which
      // is refused by its own `retcode` inside an answer that succeeds.
      if (++requests === 3) return Promise.reject(new Error('cut'));
      const results = request.file_list!.map((item) => ({
        ...item,
        retcode: item.recycle_file_id === 'f3' ? 1053 : 0,
      }));
      return Promise.resolve({ dir_list: request.dir_list, file_list: results });
    },
  });
  const told = vi.spyOn(zvToast, 'error').mockImplementation(() => {});
  const rootNode = await openBin();

  // Both calls get the same nodes. The first marks their ids as under way before it waits for
  // anything, so the second finds none left to send and must neither restore them twice nor tell
  // of a failure.
  const restore = () => store.dispatch('recycle/restore', rootNode.getKidNodes());
  await Promise.all([restore(), restore()]);
  expect(
    rootNode
      .getKidNodes()
      .map((node) => node.getName())
      .join(' '),
  ).toBe('f3 f19 f20 f21 f22 f23 f24');
  // Of the 20 items that were answered, 19 are back; `f3` and the six that were never reached make
  // 7. The nested arrays must match in length too, so this also demands that just one error was
  // shown for both calls.
  const message = '部分还原失败:cut（已完成19项，其余7项未完成）';
  expect(told.mock.calls).toMatchObject([[{ message }]]);
});

it('does not call an item deleted for ever that the service has kept, and drops a restored one', async () => {
  // `a` has no `retcode` and counts as deleted, `b` is refused and has to stay, and `c` is
  // answered as no longer in the bin.
  const file_list = [
    { file_id: 'a' },
    { file_id: 'b', filename: 'b', retcode: 1053, retmsg: 'kept' },
    { file_id: 'c', retcode: resultCodes.recycleItemGone, retmsg: 'restored' },
  ];
  startTestWindow({
    'sdk.user.fetchUserConfig': () => Promise.resolve({}),
    'sdk.disk.fetchRecycleList': () => Promise.resolve({ file_list, finish_flag: true }),
    'sdk.disk.clearRecycleItem': () => Promise.resolve({ file_list }),
  });
  const told = vi.spyOn(zvToast, 'error').mockImplementation(() => {});
  const rootNode = await openBin();
  // False because `b` is still there. `c` leaves the list all the same, though the message below
  // counts it as unfinished: it was not deleted for ever, only found to be out of the bin.
  expect(await store.dispatch('recycle/realRemove', rootNode.getKidNodes())).toBe(false);
  expect(rootNode.getKidNodes().map((node) => node.getId())).toEqual(['b']);
  const message = '部分文件永久删除失败:kept（“b”），另有1项未完成';
  expect(told).toHaveBeenLastCalledWith(expect.objectContaining({ message }));
});

it('lists the bin anew when something in it could not be restored', async () => {
  let file_list = [{ file_id: 'restored elsewhere' }, { file_id: 'b' }];
  startTestWindow({
    'sdk.user.fetchUserConfig': () => Promise.resolve({}),
    'sdk.disk.fetchRecycleList': () => Promise.resolve({ file_list, finish_flag: true }),
    'sdk.disk.restoreRecycleItem': ({ file_list: asked }: Restore) =>
      Promise.resolve({
        file_list: asked!.map((item) => ({ ...item, retcode: resultCodes.recycleItemGone })),
      }),
  });
  vi.spyOn(zvToast, 'error').mockImplementation(() => {});
  const rootNode = await openBin();
  // The stub reads the variable at each request, so the next listing lacks the first item, as if
  // it had been restored on another machine in the meantime.
  file_list = [{ file_id: 'b' }];
  await store.dispatch('recycle/restore', rootNode.getKidNodes().slice(0, 1));
  // `restoreNodes` starts the new listing without waiting for it, so the dispatch above can end
  // before the list has changed. That is why this polls instead of checking once.
  await expect.poll(() => rootNode.getKidNodes().map((node) => node.getId())).toEqual(['b']);
});

it('clears the bin only up to what it has listed', async () => {
  const sent: unknown[] = [];
  startTestWindow({
    'sdk.user.fetchUserConfig': () => Promise.resolve({}),
    'sdk.disk.fetchRecycleList': ({ start }: { start: number }) =>
      Promise.resolve({
        file_list: Array.from({ length: 100 }, (_, id) => ({ file_id: `${start + id}` })),
        latest_dtime: 1000 + start,
        total_count: 730,
      }),
    'relq.invoke': (request: unknown) => {
      sent.push(request);
      return Promise.resolve({});
    },
  });
  // Confirms at once, as if the user had pressed the button as soon as the question appeared.
  vi.spyOn(zvConfirm, 'alert').mockImplementation(({ ok }) => void ok?.());
  await openBin();
  // The second page starts at 100 and so carries a `latest_dtime` of 1100. The request to clear
  // must still carry the 1000 of the first page.
  await store.dispatch('recycle/loadMoreFiles');
  void store.dispatch('recycle/clearAll');
  await flushPromises();
  expect(sent[0]).toMatchObject({ name: 'DiskRecycleClear', data: { latest_dtime: 1000 } });
  // The question names the service's total of 730, not the 200 items loaded so far.
  expect(vi.mocked(zvConfirm.alert).mock.lastCall?.[0].item).toBe('共730项');
});

it.each([
  ['the bin', () => void store.dispatch('recycle/clearAll')],
  [
    'chosen items',
    (nodes: FileNode[]) =>
      confirmRealRemove(nodes, () => store.dispatch('recycle/realRemove', nodes)),
  ],
])('clears %s only when nothing is being restored, whatever else goes on', async (_what, ask) => {
  const sent: string[] = [];
  // Set by the restore stub below, so that the test decides when the restore ends.
  let end = () => {};
  startTestWindow({
    'sdk.user.fetchUserConfig': () => Promise.resolve({}),
    'sdk.disk.fetchRecycleList': () =>
      Promise.resolve({ file_list: [{ file_id: 'a' }, { file_id: 'b' }], finish_flag: true }),
    'sdk.disk.restoreRecycleItem': ({ file_list }: Restore) =>
      new Promise((resolve) => (end = () => resolve({ file_list }))),
    'sdk.disk.clearRecycleItem': async () => {
      sent.push('items');
      return {};
    },
    'relq.invoke': async ({ name }: { name: string }) => {
      if (name === 'DiskRecycleClear') sent.push('the bin');
      return {};
    },
  });
  // Spying again on a method that is already spied on gives back the same spy, so the calls are
  // cleared, or those of the first row would count in the second.
  const warn = vi
    .spyOn(zvToast, 'warn')
    .mockClear()
    .mockImplementation(() => {});
  let clear = (): unknown => undefined;
  // Keeps the confirmation instead of running it, so that a restore can begin between the question
  // and the answer to it. A check made only when the question is asked would miss that.
  vi.spyOn(zvConfirm, 'alert').mockImplementation(({ ok }) => void (clear = ok!));
  const rootNode = await openBin();
  const nodes = rootNode.getKidNodes();
  ask(nodes);
  const restored = store.dispatch('recycle/restore', nodes);
  await flushPromises();
  expect(clear()).toBe(false);
  expect(warn).toHaveBeenCalledOnce();
  end();
  await restored;
  // The refused confirmation was dropped, not put off: the end of the restore sends nothing by
  // itself.
  expect(sent).toEqual([]);

  const texts = { running: '', success: '', someFailed: '' };
  // A copy that never ends keeps a batch running for the rest of the test. Only a restore may hold
  // up clearing, so the same confirmation now has to go through.
  void runBatch({
    name: 'copy',
    texts,
    nodes,
    changes: () => [],
    request: () => new Promise(() => {}),
  });
  await flushPromises();
  await clear();
  expect(sent).toHaveLength(1);
});

async function openBin(): Promise<RecycleNode> {
  // The tests share one store, so the module is registered anew to get a fresh root node and
  // listing; items of an earlier test would otherwise still be there.
  if (store.hasModule('recycle')) store.unregisterModule('recycle');
  store.registerModule('recycle', recycleModule);
  await store.dispatch('recycle/loadFiles');
  return store.state.recycle!.rootNode;
}
