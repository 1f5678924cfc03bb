// @vitest-environment happy-dom
import { enableAutoUnmount, flushPromises, mount, type VueWrapper } from '@vue/test-utils';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createApp, nextTick } from 'vue';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { TeamNode, teamModule } from '@features/team';
import { kitPlugin } from '@kit/plugin';
import { account } from '@shared/requests/account';
import { dialogsPlugin, zvConfirm, zvContextmenu, zvToast } from '@shared/ui';
import { freeGroupName } from './freeGroupName';
import TeamInviteDialog from './TeamInviteDialog.vue';
import TeamMemberPage from './TeamMemberPage.vue';
import { teamMemberModule } from './teamMemberModule';
import ZvTeamMemberAside from './ZvTeamMemberAside.vue';
import ZvTeamMemberItem from './ZvTeamMemberItem.vue';

/**
 * These serve both as the uins of members and as the viewer that a test signs in through
 * account.getUin.
 */
const [CREATOR, MANAGER, OTHER_MANAGER, PLAIN] = [1, 2, 3, 4];
const IN_GROUP = 10001;
/**
 * Built anew before each test, so changes to members and groups don't carry over.
 */
let team: TeamNode;
/**
 * Each test that makes a group assigns its own answer here.
 */
let createGroup: (request: { member_group_name: string }) => Promise<object>;
/** What the service lists after a change. */
let groupsNow: { member_group_id: number; member_group_name: string }[] | undefined;
/**
 * The texts of success and error toasts together, in the order in which they came.
 */
let said: string[];

enableAutoUnmount(afterEach);
beforeEach(() => {
  groupsNow = undefined;
  // The handler looks createGroup up at the time of the call, so a test can assign it after the
  // window has started.
  startTestWindow({
    'sdk.team.addTeamGroup': (request: never) => createGroup(request),
    'sdk.team.fetchTeamUserAndGroupList': async () => ({ member_group_info_list: groupsNow }),
  });
  // All tests share one store. Taking a module out and registering it again gives it a fresh
  // state.
  for (const [name, module] of Object.entries({ team: teamModule, teamMember: teamMemberModule })) {
    if (store.hasModule(name as 'team')) store.unregisterModule(name as 'team');
    store.registerModule(name as 'team', module as never);
  }
  team = new TeamNode({
    team_uin: 7,
    dir_key: 'top',
    zyvo_team_dir_info: { auth_level: 40 },
  });
  // The creator and the plain member are in the group 设计; the two managers are not, which the test
  // of adding members relies on.
  team.formatMemberGroupInfo({
    member_group_info_list: [
      { member_group_id: 0, member_group_name: '全部成员' },
      { member_group_id: IN_GROUP, member_group_name: '设计' },
    ],
    team_member_info_list: [
      { member_uin: CREATOR, auth_level: 10, is_creater: true, group_id_list: [0, IN_GROUP] },
      { member_uin: MANAGER, auth_level: 20 },
      { member_uin: OTHER_MANAGER, auth_level: 20 },
      { member_uin: PLAIN, auth_level: 40, group_id_list: [0, IN_GROUP] },
    ],
  });
  // Both modules keep a current team of their own, and the code under test reads from both.
  store.state.team.curTeamNode = team;
  store.commit('teamMember/setCurTeamNode', team);
  said = [];
  for (const kind of ['ok', 'error'] as const) {
    vi.spyOn(zvToast, kind).mockImplementation((text) => void said.push(String(text)));
  }
});

/**
 * Attached to the document because an element outside it can't take the focus, which several tests
 * check.
 */
const render = (component: object, props = {}) =>
  mount(component, { props, global: { plugins: [store] }, attachTo: document.body });

// Each row gives the viewer, the member, the chosen group and the entries expected. Moving out of
// a group appears only when a group other than the whole team is chosen, and a manager can't
// rename or demote the creator.
it.each([
  [MANAGER, CREATOR, 0, []],
  [MANAGER, CREATOR, IN_GROUP, ['移出群组']],
  [PLAIN, CREATOR, IN_GROUP, []],
  [PLAIN, PLAIN, IN_GROUP, []],
  [CREATOR, OTHER_MANAGER, 0, ['取消团队管理员', '重命名']],
  [MANAGER, PLAIN, 0, ['设为团队管理员', '重命名', '移出团队']],
  [MANAGER, PLAIN, IN_GROUP, ['设为团队管理员', '重命名', '移出群组', '移出团队']],
])('offers %i for %i in the group %i: %j', async (viewer, member, group, offered) => {
  vi.spyOn(account, 'getUin').mockReturnValue(String(viewer));
  const chosen = team.getGroups().find((each) => each.getId() === group)!;
  store.commit('teamMember/setCurGroup', chosen);
  let shown: string[] = [];
  vi.spyOn(zvContextmenu, 'show').mockImplementation(({ items }) => {
    shown = items.map(({ name }) => name);
  });
  const button = render(ZvTeamMemberItem, { member: team.getMember(member) }).find('button');
  // A row without a button can't open a menu, so shown stays empty and matches the expected [].
  if (button.exists()) await button.trigger('click');
  expect(shown).toEqual(offered);
});

// The number starts at how often the plain name occurs and goes up while it is taken: with 新建分组
// and 新建分组1 it starts at 1, finds that taken and gives 2. With 新建分组1 alone it starts at 0, so the
// plain name is offered.
it.each([
  [[], '新建分组'],
  [['新建分组'], '新建分组1'],
  [['新建分组', '新建分组1'], '新建分组2'],
  [['新建分组1'], '新建分组'],
])('offers a new group beside %j the name %s', (taken, name) => {
  expect(freeGroupName(taken)).toBe(name);
});

/**
 * Opens the field of a new group and types a name without confirming it. It returns the first
 * field, so a test that opens a second one has to look that up itself.
 */
async function startGroup(aside: VueWrapper, name: string) {
  await aside.get('.new-group').trigger('click');
  const field = aside.get('input');
  await field.setValue(name);
  return field;
}

it('makes a group once, whether by Enter or by leaving the field, and drops it on Esc', async () => {
  vi.spyOn(account, 'getUin').mockReturnValue(String(MANAGER));
  const asked: string[] = [];
  createGroup = async ({ member_group_name }) => {
    asked.push(member_group_name);
    if (member_group_name === '设计') throw { ret: 1, msg: '名称已存在' };
    return { member_group_info: { member_group_id: 10002, member_group_name } };
  };
  const aside = render(ZvTeamMemberAside);
  const names = () => team.getGroups().map((group) => group.getName());

  // Two ways to give up: Esc with a name typed, and leaving the field while it is empty. Neither
  // may reach the service, leave a group behind or raise a toast.
  for (const end of ['Escape', 'blur'] as const) {
    const field = await startGroup(aside, end === 'blur' ? '' : '不要');
    if (end === 'blur') field.element.blur();
    else await field.trigger('keydown', { key: end });
    await flushPromises();
  }
  expect([asked, names(), said]).toEqual([[], ['全部成员', '设计'], []]);

  const field = await startGroup(aside, '设计');
  // The same field is used for all three, since it stays open after a refusal. a:b fails the check
  // of the name and is never sent, 设计 is refused by the service, and 开发 is made.
  for (const name of ['a:b', '设计', '开发']) {
    await field.setValue(name);
    await field.trigger('keydown', { key: 'Enter' });
    await flushPromises();
  }
  expect([asked, names()]).toEqual([
    ['设计', '开发'],
    ['全部成员', '设计', '开发'],
  ]);
  // The first text, left out here, is the complaint about a:b, which doesn't come from the
  // service.
  expect(said.slice(1)).toEqual(['名称已存在', '创建成功']);
  expect(aside.find('input').exists()).toBe(false);
});

it('lists the group whose name another manager has just taken, and leaves the field open', async () => {
  vi.spyOn(account, 'getUin').mockReturnValue(String(MANAGER));
  createGroup = () => Promise.reject({ ret: 1, msg: '已存在同名群组' });
  // What the read after the refusal brings: the other manager's 开发 under its real id.
  groupsNow = [
    { member_group_id: IN_GROUP, member_group_name: '设计' },
    { member_group_id: 10002, member_group_name: '开发' },
  ];
  const aside = render(ZvTeamMemberAside);
  const field = await startGroup(aside, '开发');
  await field.trigger('keydown', { key: 'Enter' });
  await flushPromises();
  // A row's text is the name followed by a count, here 0, as no member is listed in that group.
  expect(aside.findAll('li').map((row) => row.text())).toContain('开发0');
  expect(document.activeElement).toBe(field.element);
});

it.each(['made', 'refused'])(
  'leaves a name in its field when the group before it is %s',
  async (end) => {
    vi.spyOn(account, 'getUin').mockReturnValue(String(MANAGER));
    // One entry for each request sent, with both ways to settle it, so the test decides when and
    // how the answer comes.
    const ends: Record<string, () => void>[] = [];
    createGroup = ({ member_group_name }) =>
      new Promise((resolve, reject) => {
        const made = { member_group_info: { member_group_id: 10002, member_group_name } };
        ends.push({ made: () => resolve(made), refused: () => reject({ ret: 1, msg: '失败' }) });
      });
    const aside = render(ZvTeamMemberAside);
    await (await startGroup(aside, '开发')).trigger('keydown', { key: 'Enter' });
    // Opened while the first group is still on its way, so there are two fields and the new one
    // comes second.
    await aside.get('.new-group').trigger('click');
    const field = aside.findAll('input')[1]!;
    await field.setValue('测');
    // Lets timers that are already due run first, so the answer meets a field that has settled.
    await new Promise((resolve) => setTimeout(resolve));
    ends[0]![end]!();
    await flushPromises();
    expect(document.activeElement).toBe(field.element);
    // A length of 1 shows that the answer to the first group didn't send the half-typed second
    // name.
    expect([field.element.value, ends.length]).toEqual(['测', 1]);
  },
);

it('leaves the field alone in which a member gets another name, when the answer to one given up comes', async () => {
  let answer = () => {};
  // The change is answered by hand. The list of members never comes, so reading it anew can't
  // alter the member during the test.
  startTestWindow({
    'sdk.team.modifyTeamUser': () => new Promise<void>((resolve) => (answer = resolve)),
    'sdk.team.fetchTeamUserAndGroupList': () => new Promise(() => {}),
  });
  const member = team.getMember(PLAIN)!;
  const row = render(ZvTeamMemberItem, { member });
  const startNaming = async (name: string) => {
    // The field exists only while the member is being renamed, and the page needs a tick to draw
    // it.
    member.setRenaming(true);
    await nextTick();
    await row.get('input').setValue(name);
  };
  await startNaming('tom');
  await row.get('input').trigger('keydown', { key: 'Enter' });
  // Esc closes the field but can't call back the request, which has already gone out with tom.
  await row.get('input').trigger('keydown', { key: 'Escape' });
  await startNaming('tomm');
  answer();
  await flushPromises();
  // The late answer still sets the name to tom, since the service has taken it, but the field
  // opened since keeps tomm.
  expect([member.getName(), row.get('input').element.value]).toEqual(['tom', 'tomm']);
});

it.each(['removeGroup', 'moveOutGroup'] as const)(
  'stays at the group chosen since %s',
  async (action) => {
    let answer = () => {};
    const ask = () => new Promise<void>((resolve) => (answer = resolve));
    startTestWindow({
      'sdk.team.deleteTeamGroup': ask,
      'sdk.team.deleteTeamGroupMember': ask,
      'sdk.team.fetchTeamUserAndGroupList': () => Promise.resolve({}),
    });
    // Confirms at once, so the request has gone out by the time dispatch returns.
    vi.spyOn(zvConfirm, 'alert').mockImplementation(({ ok }) => void ok?.());
    team.formatMemberGroupInfo({
      member_group_info_list: [{ member_group_id: 10002, member_group_name: '开发' }],
    });
    // The first group is the whole team; the other two are 设计, which gets the change, and 开发,
    // which is chosen while the answer is pending.
    const [, group, chosen] = team.getGroups();
    store.commit('teamMember/setCurGroup', group!);
    if (action === 'removeGroup') void store.dispatch('teamMember/removeGroup', group!);
    else void store.dispatch('teamMember/moveOutGroup', team.getMember(PLAIN)!);
    store.commit('teamMember/setCurGroup', chosen!);
    answer();
    await flushPromises();
    // One toast tells of the success, and the choice made in the meantime still stands.
    expect(said).toHaveLength(1);
    expect(store.state.teamMember!.curGroup).toBe(chosen);
  },
);

it('shows who is no longer there once that has stopped a change', async () => {
  startTestWindow({
    'sdk.team.modifyTeamUser': () => Promise.reject({ ret: 1, msg: '该用户不是团队的成员' }),
    'sdk.team.fetchTeamUserAndGroupList': () =>
      Promise.resolve({ team_member_info_list: [{ member_uin: MANAGER, auth_level: 20 }] }),
  });
  vi.spyOn(zvConfirm, 'alert').mockImplementation(({ ok }) => void ok?.());
  void store.dispatch('teamMember/setAdmin', team.getMember(PLAIN)!);
  await flushPromises();
  // Just the refusal is told; reading the members again adds no text of its own.
  expect(said).toEqual(['该用户不是团队的成员']);
  expect(team.getMembers().map((member) => member.getUin())).toEqual([MANAGER]);
});

it('takes whoever has left the team out of the choice that was refused for them, and ends with the group', async () => {
  // The handler returns this same object each time, so a group list added later shows up in the
  // next read.
  const answer: Record<string, object[]> = {
    team_member_info_list: [{ member_uin: MANAGER, auth_level: 20 }],
  };
  startTestWindow({
    'sdk.team.addTeamGroupMember': () => Promise.reject({ ret: 1, msg: '该用户不是团队的成员' }),
    'sdk.team.fetchTeamUserAndGroupList': () => Promise.resolve(answer),
  });
  // This app is never mounted; it is there to install the store and the plugins that the dialog
  // needs.
  createApp({}).use(store).use(kitPlugin).use(dialogsPlugin);
  store.commit('teamMember/setCurGroup', team.getGroups()[1]!);
  void store.dispatch('teamMember/addMember');
  const free = () => document.querySelectorAll<HTMLElement>('[role=checkbox]:not([disabled])');
  // Two can be ticked: the managers. The creator and the plain member are in the group already, so
  // their boxes are disabled.
  await vi.waitFor(() => expect(free()).toHaveLength(2));
  for (const member of free()) member.click();
  await nextTick();
  const add = () => {
    document.querySelector<HTMLElement>('.zv-dialog-layer .is-primary')!.click();
    return flushPromises();
  };
  await add();
  // The other manager has left the team, so one box remains free and the selection shrinks from
  // two to one without a click.
  expect(free()).toHaveLength(1);
  expect(document.querySelector('.zv-dialog-layer')!.textContent).toContain('已选择成员(1)');
  // Now the group itself is gone as well. The second attempt is refused like the first, but the
  // dialog closes, as nobody can be added any more.
  answer.member_group_info_list = [];
  await add();
  expect(document.querySelector('.zv-dialog-layer')).toBeNull();
});

it('says why the members are missing, until they have come', async () => {
  const answer = vi.fn().mockRejectedValue({ ret: 1, msg: '团队已冻结' });
  startTestWindow({ 'sdk.team.fetchTeamUserAndGroupList': answer });
  store.registerModule('nav', { state: { curModAlias: 'teamMember' } } as never);
  const page = mount(TeamMemberPage, {
    global: { plugins: [store, kitPlugin], stubs: { teleport: true } },
  });
  // Loads again through the same action as a retry, then reads the page once it has been drawn.
  const shown = async () => {
    await store.dispatch('teamMember/retryLoad');
    await nextTick();
    return page.get('.item-view-body').text();
  };
  expect(await shown()).toContain('团队已冻结');
  // The same handler now succeeds, so the reason for the failure has to give way to the list with
  // its count.
  answer.mockResolvedValue({ team_member_info_list: [{ member_uin: PLAIN, record_name: 'tom' }] });
  expect(await shown()).toContain('共1人');
});

it('invites by link with each choice, and by mail only as many as there are places', async () => {
  const dialog = render(TeamInviteDialog, { inviteNum: 2, inviteUrl: 'http://zyvo.test/invite/k' });
  const button = (text: string) => dialog.findAll('button').find((each) => each.text() === text)!;
  // The second radio asks for a review. It emits at once, with the time still at 24 hours: 24 ×
  // 3600 = 86400 seconds.
  await dialog.findAll('[type=radio]')[1]!.trigger('click');
  // This opens the choice of times and emits nothing. Picking 7 days then emits 7 × 86400 = 604800
  // and keeps the review from before.
  await button('链接有效期：24小时').trigger('click');
  await button('7天').trigger('click');
  expect(dialog.emitted('modifyInivte')).toEqual([
    [{ needReview: true, expiredTime: 86400 }],
    [{ needReview: true, expiredTime: 604800 }],
  ]);

  await button('邮件邀请').trigger('click');
  // Leaving the text field turns what was typed into an entry of the list. Without an argument the
  // list is sent as it stands.
  const send = async (typed?: string) => {
    if (typed) {
      await dialog.get('textarea').setValue(typed);
      await dialog.get('textarea').trigger('blur');
    }
    await button('发送邮件').trigger('click');
  };
  const remove = (place: number) => dialog.findAll('[title=删除]')[place]!.trigger('click');
  await send();
  await send('abc');
  await remove(0);
  // Three addresses for two places: the alert shows at once, and sending is refused until one of
  // them is removed.
  for (const name of ['a', 'b', 'c']) {
    await dialog.get('textarea').setValue(`${name}@b.org`);
    await dialog.get('textarea').trigger('blur');
  }
  expect(dialog.get('[role=alert]').text()).toContain('您只能邀请 2 个成员');
  await send();
  await remove(0);
  await nextTick();
  await send();
  expect(dialog.emitted('sendMail')).toEqual([[['b@b.org', 'c@b.org']]]);
  expect(said).toEqual([
    '邮箱列表不能为空',
    '收件人邮箱地址不正确，请重新填写',
    '可邀请的人数超过上限，您目前只能邀请2 个成员',
  ]);
});
