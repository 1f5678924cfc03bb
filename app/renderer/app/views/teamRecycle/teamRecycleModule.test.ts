// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { TeamNode, teamModule } from '@features/team';
import { zvToast } from '@shared/ui';
import { teamRecycleModule } from './teamRecycleModule';

it('deletes what was chosen for ever, also when others took a part of it out of the bin meanwhile', async () => {
  // Both fakes answer with what this holds when they are called, so giving it a new value plays a
  // change made by others.
  let file_list = [{ file_id: 'a' }, { file_id: 'b' }];
  startTestWindow({
    'sdk.disk.fetchRecycleList': () => Promise.resolve({ file_list, finish_flag: true }),
    'sdk.disk.clearRecycleItem': () => Promise.resolve({ file_list }),
  });
  vi.spyOn(zvToast, 'ok').mockImplementation(() => {});
  store.registerModule('team', teamModule);
  store.registerModule('teamRecycle', teamRecycleModule);
  await store.dispatch('teamRecycle/teamSwitch', new TeamNode({ team_uin: 7 }));
  await store.dispatch('teamRecycle/loadFiles');
  const bin = store.state.teamRecycle!.rootNode!;
  // Taken before the second load, while "a" and "b" are both in the bin.
  const chosen = bin.getKidNodes();
  file_list = [{ file_id: 'b' }];
  await store.dispatch('teamRecycle/loadFiles');
  // The answer to the deletion names "b" alone, as "a" had left the bin before. Both still have to
  // count as gone, or the result would be false.
  expect(await store.dispatch('teamRecycle/realRemove', chosen)).toBe(true);
  expect(bin.getKidNodes()).toEqual([]);
});
