// @vitest-environment happy-dom
import { flushPromises, mount } from '@vue/test-utils';
import { expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { TeamNode, teamModule } from '@features/team';
import { FileNode } from '@shared/model/fileNode';
import { zvConfirm, zvContextmenu, zvToast } from '@shared/ui';
import TeamDirAuthDialog from './TeamDirAuthDialog.vue';
import { teamFileModule } from './teamFileModule';
import ZvTeamFileSidebar from './ZvTeamFileSidebar.vue';

/** The dialog with everybody's level on a folder of the team. */
async function openLevels(dir_key: string) {
  const dirNode = new FileNode({ dir_key, dir_name: dir_key });
  // The folder needs a team above it, since requests are sent to the team found through the
  // parents.
  dirNode.setParent(new TeamNode({ team_uin: 1, dir_key: 'top' }));
  const dialog = mount(TeamDirAuthDialog, { props: { dirNode }, global: { plugins: [store] } });
  // Lets the list of members arrive, so that tests find the rows already drawn.
  await flushPromises();
  return dialog;
}

it('asks again for what has not come about a folder', async () => {
  const lost = { ret: -1, msg: '网络连接失败' };
  // The first call fails and later ones succeed, so a single retry is enough to get the answer.
  const lostOnce = (answer: object) =>
    vi.fn().mockRejectedValueOnce(lost).mockResolvedValue(answer);
  const fetchTeamDirListBasicInfo = lostOnce({
    manager_info_list: [{ record_name: '林一' }],
    team_manager_info_list: [{ record_name: '周明' }],
  });
  const fetchDirRecordList = lostOnce({ record_list: [], finish_flag: true });
  const team = { fetchTeamDirListBasicInfo, fetchDirRecordList };
  startTestWindow({ 'sdk.inSpace': () => ({ team }) });
  vi.spyOn(zvToast, 'error').mockImplementation(() => {});
  store.registerModule('team', teamModule);
  store.registerModule('teamFile', teamFileModule);
  const folder = new FileNode({
    dir_key: 'plans',
    dir_name: '计划',
    zyvo_team_dir_info: { auth_level: 60 },
  });
  folder.setParent(new TeamNode({ team_uin: 1, dir_key: 'top' }));
  // Set before mounting, because the store holds the folder that the sidebar tells of.
  store.commit('teamFile/setCurInfoShowDirNode', folder);
  const sidebar = mount(ZvTeamFileSidebar, {
    props: { selectedList: [folder], sidebarShowed: true },
    global: { plugins: [store] },
  });
  // Expects the failure before clicking, so each use proves that the error was shown and that the
  // button asks again.
  const retry = async () => {
    await flushPromises();
    expect(sidebar.text()).toContain('加载失败');
    await sidebar.get('.load-failure button').trigger('click');
    await flushPromises();
  };

  await retry();
  expect(sidebar.text()).toMatch(/所有者\s*林一\s*管理员\s*周明/);
  // The second tab loads the activity with a request of its own, which fails once as well.
  await sidebar.findAll('[role=tab]')[1]!.trigger('click');
  await retry();
  expect(sidebar.text()).toContain('暂无动态');
});

it.each(['[title=取消权限]', '.dir-auth-level'])(
  'shows who may still work in a folder once another manager was faster than %s',
  async (button) => {
    const users = [{ member_uin: 2, record_name: '周明', auth_level: 40 }];
    // The member is already gone from the service's list when the refusal comes, as if another
    // manager had removed them.
    const operateTeamDirUser = () => {
      users.pop();
      return Promise.reject({ ret: 1, msg: '该用户不是团队的成员' });
    };
    // A copy, so the pop above can't reach the rows the dialog already has.
    const fetchTeamDirUserList = () => Promise.resolve({ dir_user_info_list: [...users] });
    const team = { operateTeamDirUser, fetchTeamDirUserList };
    startTestWindow({ 'sdk.inSpace': () => ({ team }) });
    vi.spyOn(zvToast, 'error').mockImplementation(() => {});
    // Both stubs answer at once: the confirmation is accepted, and the menu picks level 50. Each
    // of the two buttons needs one of them.
    vi.spyOn(zvConfirm, 'alert').mockImplementation(({ ok }) => void ok?.());
    vi.spyOn(zvContextmenu, 'show').mockImplementation(({ itemClick }) =>
      itemClick!('', { name: '', payload: 50 }),
    );
    const dialog = await openLevels('plans');
    await dialog.get(button).trigger('click');
    await flushPromises();
    // The refusal carries no list, so the row can only vanish if the dialog has asked for the
    // members again.
    expect(dialog.findAll('li')).toHaveLength(0);
  },
);

it('lists anew after a refusal once the other choices have been sent', async () => {
  const users = [2, 3].map((member_uin) => ({
    member_uin,
    record_name: `${member_uin}`,
    auth_level: 40,
  }));
  // Replaced while the mock below is set up, since a promise runs its executor immediately;
  // calling it later settles the first request.
  let answer = () => {};
  const operateTeamDirUser = vi
    .fn()
    .mockReturnValueOnce(new Promise<object>((resolve) => (answer = () => resolve({}))))
    .mockRejectedValueOnce({ ret: 1, msg: '该用户不是团队的成员' });
  const fetchTeamDirUserList = vi.fn(() =>
    Promise.resolve({ dir_user_info_list: users.map((user) => ({ ...user })) }),
  );
  const team = { operateTeamDirUser, fetchTeamDirUserList };
  startTestWindow({ 'sdk.inSpace': () => ({ team }) });
  vi.spyOn(zvToast, 'error').mockImplementation(() => {});
  vi.spyOn(zvContextmenu, 'show').mockImplementation(({ itemClick }) =>
    itemClick!('', { name: '', payload: 50 }),
  );
  const dialog = await openLevels('reports');
  const [first, second] = dialog.findAll('.dir-auth-level');
  await first!.trigger('click');
  await second!.trigger('click');
  await flushPromises();
  // The second choice has been refused, but the first is still on its way. The one call is from
  // opening; a list fetched now could still hold the first member's old level.
  expect(fetchTeamDirUserList).toHaveBeenCalledTimes(1);
  // The service now has member 2 at level 50 and no longer has member 3.
  users.splice(0, 2, { ...users[0]!, auth_level: 50 });
  answer();
  await flushPromises();
  expect(dialog.findAll('li')).toHaveLength(1);
});

it('keeps everybody in their place when levels are chosen one after the other, also after a refusal', async () => {
  const users = [2, 3, 4].map((uin) => ({
    member_uin: uin,
    record_name: `${uin}`,
    auth_level: 60,
  }));
  // Success changes only the first member on the service's side, so a later listing gives 40, 60,
  // 60.
  const operateTeamDirUser = vi.fn(async () => Object.assign(users[0]!, { auth_level: 40 }));
  const fetchTeamDirUserList = vi.fn(async () => ({
    dir_user_info_list: users.map((user) => ({ ...user })),
  }));
  const team = { operateTeamDirUser, fetchTeamDirUserList };
  startTestWindow({ 'sdk.inSpace': () => ({ team }) });
  vi.spyOn(zvToast, 'error').mockImplementation(() => {});
  vi.spyOn(zvContextmenu, 'show').mockImplementation(({ itemClick }) =>
    itemClick!('', { name: '', payload: 40 }),
  );
  const dialog = await openLevels('photos');
  const choose = async (place: number) => {
    await dialog.findAll('.dir-auth-level')[place]!.trigger('click');
    await flushPromises();
    return dialog.findAll('.dir-auth-level').map((button) => button.text());
  };
  expect(await choose(0)).toEqual(['可编辑', '可查看', '可查看']);
  // Holds for the next call only, and keeps the default from running, so the second member stays
  // at 60.
  operateTeamDirUser.mockRejectedValueOnce({ ret: 1, msg: '该用户不是团队的成员' });
  expect(await choose(1)).toEqual(['可编辑', '可查看', '可查看']);
  // Once for opening and once after the refusal; the accepted choice needs no new listing.
  expect(fetchTeamDirUserList).toHaveBeenCalledTimes(2);
});

it('shows a level that was still being sent when the dialog was closed and opened again', async () => {
  const user = { member_uin: 2, record_name: '周明', auth_level: 60 };
  let answer = () => {};
  const operateTeamDirUser = ({ auth_level }: { auth_level: number }) =>
    new Promise<object>((resolve) => {
      // The service's level changes only with the answer, so whatever is listed before that still
      // says 60.
      answer = () => resolve(Object.assign(user, { auth_level }));
    });
  const fetchTeamDirUserList = async () => ({ dir_user_info_list: [{ ...user }] });
  startTestWindow({
    'sdk.inSpace': () => ({ team: { operateTeamDirUser, fetchTeamDirUserList } }),
  });
  vi.spyOn(zvContextmenu, 'show').mockImplementation(({ itemClick }) =>
    itemClick!('', { name: '', payload: 40 }),
  );
  const first = await openLevels('notes');
  await first.get('.dir-auth-level').trigger('click');
  first.unmount();
  // Opened while the request is pending: its listing has the old level, yet it must end up with
  // the new one.
  const second = await openLevels('notes');
  answer();
  await flushPromises();
  expect(second.get('.dir-auth-level').text()).toBe('可编辑');
});

it('lets nobody in again whose levels were still being sent when they were taken off a folder', async () => {
  const sent: unknown[] = [];
  const answers: (() => void)[] = [];
  const operateTeamDirUser = ({ op_type, auth_level }: Record<string, unknown>) => {
    // Keeps the order in which requests really go out, not that in which levels were chosen.
    sent.push([op_type, auth_level]);
    return new Promise<object>((resolve) => answers.push(() => resolve({})));
  };
  const users = [{ member_uin: 3, record_name: '周明', auth_level: 60 }];
  const fetchTeamDirUserList = vi.fn(async () => ({ dir_user_info_list: users }));
  startTestWindow({
    'sdk.inSpace': () => ({ team: { operateTeamDirUser, fetchTeamDirUserList } }),
  });
  vi.spyOn(zvConfirm, 'alert').mockImplementation(({ ok }) => void ok?.());
  // This menu picks nothing by itself; the loop below calls the latest itemClick by hand, choosing
  // 50 and then 40 without any answer between.
  const show = vi.spyOn(zvContextmenu, 'show').mockImplementation(() => {});
  const dialog = await openLevels('drafts');
  for (const payload of [50, 40]) {
    await dialog.get('.dir-auth-level').trigger('click');
    show.mock.lastCall![0].itemClick!('', { name: '', payload });
  }
  await dialog.get('[title=取消权限]').trigger('click');
  // Nor can a level be chosen any more.
  expect(dialog.findAll('li')).toHaveLength(0);
  // An answer may let a waiting request go out, which adds another entry, so the queue is looked
  // at again after each flush.
  while (answers.length > 0) {
    answers.shift()!();
    await flushPromises();
  }
  // Level 40 was still waiting behind 50 and is dropped; the removal goes out last, so no level
  // follows it.
  expect(sent).toEqual([
    [2, 50],
    [3, undefined],
  ]);
  // Only the opening has listed. The mock still returns the member, so another listing would bring
  // the row back.
  expect(fetchTeamDirUserList).toHaveBeenCalledOnce();
});
