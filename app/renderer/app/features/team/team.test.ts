// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest';
import { defineComponent } from 'vue';
import type { Store } from 'vuex';
import { resultCodes, type RequestSpace, type TeamItem } from '@protocol';
import { here } from '@core/place';
import { router } from '@core/router';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { namespace as teamServices } from '@shared/requests/teamServices';
import { openDialog, zvContextmenu, zvToast } from '@shared/ui';
import { registerTeamSpaces, TeamGroup, teamModule, TeamNode } from './index';

/**
 * Level 20 includes the right `TEAM_MANAGE`, and the tests use 40 for a user without it. The
 * `dir_key` is what the stored key of the recent team is compared with.
 */
const team = (team_uin: number): TeamItem => ({
  team_uin,
  team_data: { team_name: `team ${team_uin}` },
  dir_key: `root ${team_uin}`,
  zyvo_team_dir_info: { auth_level: 20 },
});
const member = (member_uin: number, ...group_id_list: number[]) => ({
  member_uin,
  record_name: `member ${member_uin}`,
  group_id_list,
});

/** What each team's member request answers, once it is let go. */
let letMembersCome: Record<number, () => void>;
/**
 * The fake service reads this, `teams` and `isAway` at each request, so a test can change what it
 * answers at any moment.
 */
let usedSpace = 0;
let teams: TeamItem[];
let isAway = false;

beforeEach(() => {
  // A recent team stored by one test would otherwise decide which team the next one begins with.
  localStorage.clear();
  letMembersCome = {};
  teams = [team(8), team(9)];
  startTestWindow({
    loginInfo: { uin: '1' },
    'sdk.user.fetchUserConfig': () => Promise.resolve({}),
    'sdk.inSpace': ({ teamUin = 0 }: RequestSpace) => ({
      team: {
        getTeamList: () =>
          isAway
            ? Promise.reject({ ret: -101, msg: '网络连接失败' })
            : Promise.resolve({ user_team_data_list: teams }),
        // Held back until the test lets it go, so that answers can come in any order. Member 1 is
        // the user who is logged in; the other has the team's own uin, so team 8 answers 1 and 8
        // and a mixed-up list shows at once.
        fetchTeamUserAndGroupList: () =>
          new Promise((resolve) => {
            letMembersCome[teamUin] = () =>
              resolve({ team_member_info_list: [member(1), member(teamUin)] });
          }),
        // The count is the team's uin, which tells whose answer has arrived.
        fetchUnreadNoticeCount: () => Promise.resolve({ unread_notice_count: teamUin }),
        // Creating a group is refused as it would be for an outsider; the test of a lost team sets
        // out from this.
        addTeamGroup: () => Promise.reject({ ret: resultCodes.notInTeam, msg: '' }),
        fetchTeamData: () => Promise.resolve({ team_data: { used_space: usedSpace } }),
      },
    }),
  });
  // All tests here share one store, so the module of the test before has to go first.
  if (store.hasModule('team')) store.unregisterModule('team');
  store.registerModule('team', teamModule);
});

/**
 * The default is read at each call, so `uins()` follows the team that is current then, and gives
 * undefined when there is none.
 */
const uins = (node = store.state.team.curTeamNode) =>
  node?.getMembers().map((each) => each.getUin());

it('counts each member once, in the groups that are known and in the built-in ones', () => {
  const node = new TeamNode(team(8));
  const answer = {
    member_group_info_list: [
      { member_group_id: 0, member_group_name: 'all', member_num: 7 },
      { member_group_id: 5, member_num: 7 },
      { member_group_id: 6, member_num: 7 },
    ],
    team_member_info_list: [member(1, 0), member(2, 5), member(3, 99), member(4)],
  };
  // The same answer twice must not count anyone twice: `addMember` skips a uin that the group has.
  node.formatMemberGroupInfo(answer);
  node.formatMemberGroupInfo(answer);
  const counts = () =>
    [node.getGroupAll(), node.getGroupUnusual(), ...node.getGroups().slice(1)].map((group) =>
      group.getMemberCount(),
    );
  // The slice leaves groups 5 and 6. Group 5 claims 7 members but has been given one, so it counts
  // 1. Group 6 has been given none and keeps the service's 7.
  expect([node.getGroupAll().getName(), counts()]).toEqual(['all', [4, 2, 1, 7]]);
  // No member has the uin 77, and that must change no count. Group 5 falls to 0 and not back to
  // the service's number, because it has had members.
  node.removeMembers(['2', '4', '77']);
  expect([counts(), node.getMemberCount()]).toEqual([[2, 1, 0, 7], 2]);
  // A member who stays must stay the same object, since whoever holds it would otherwise miss
  // later changes. Members 1 and 2 to 5 show the rest: who is missing from the news goes, who is
  // new comes.
  const third = node.getMember(3);
  node.updateMembers({ team_member_info_list: [member(3, 99), member(5)] });
  expect(uins(node)).toEqual([3, 5]);
  expect(node.getMember(3)).toBe(third);
});

it('follows what others do with the groups', () => {
  const node = new TeamNode(team(8));
  // The ids count up from 5, so "a" is 5, "b" is 6 and "gone" is 7. In the update below, 6 is
  // renamed, 7 is missing and 9 is new and has no name.
  const groups = (...names: string[]) =>
    names.map((name, index) => ({ member_group_id: 5 + index, member_group_name: name }));
  node.formatMemberGroupInfo({
    member_group_info_list: groups('a', 'b', 'gone').reverse(),
    team_member_info_list: [member(1, 5, 7), member(2, 6), member(3)],
  });
  node.updateMembers({
    member_group_info_list: [...groups('a', 'renamed'), { member_group_id: 9, member_num: 1 }],
    team_member_info_list: [member(1, 5), member(2), member(3, 9, 6)],
  });
  const held = [node.getGroupUnusual(), ...node.getGroups()].map((group) => [
    group.getName(),
    ...group.getMembers().map((each) => each.getUin()),
  ]);
  // Known groups keep the order of the first answer, which was reversed, though the update names
  // "a" first; the new group comes last. Member 1 loses only the group that is gone, member 2 is
  // left without one, and member 3 is in both 9 and 6.
  expect(held).toEqual([
    ['无群组成员', 2],
    ['renamed', 3],
    ['a', 1],
    ['', 3],
  ]);
  expect(uins(node)).toEqual([1, 2, 3]);
});

it('keeps who is being renamed as they are until that is done', () => {
  const node = new TeamNode(team(8));
  node.formatMemberGroupInfo({
    member_group_info_list: [{ member_group_id: 5, member_group_name: 'a' }],
    team_member_info_list: [member(1, 5), member(2)],
  });
  const edited = [node.getMember(1)!, node.getGroups()[0]!];
  const held = () => [uins(node), node.getGroups().map((group) => group.getName())];
  for (const entry of edited) entry.setRenaming(true);
  // These news lack both the member and the group being renamed. The same news are given twice, so
  // only the end of the renaming can explain why the second time removes them.
  const news = { member_group_info_list: [], team_member_info_list: [member(2)] };
  node.updateMembers(news);
  expect(held()).toEqual([[1, 2], ['a']]);
  for (const entry of edited) entry.setRenaming(false);
  node.updateMembers(news);
  expect(held()).toEqual([[2], []]);
});

// The limit itself is still allowed: 255 characters pass and 256 don't.
it.each([
  ['', '文件名不能为空'],
  ['名'.repeat(255), ''],
  ['名'.repeat(256), '文件名不能超过255个字符'],
  ['a:b', '文件名不能包含以下字符之一:*?/"<>|'],
])('checks the name %s', (name, objection) => {
  const group = new TeamGroup({});
  group.setTempname(name);
  expect(group.checkTempname()).toBe(objection);
});

// The stored key names team 9, but it counts only for a path that asks for teams without saying
// which. A uin in the path goes before it, and "/disk" begins with the first team of the list.
// Team 404 isn't in the list, so the own drive is shown and the path is replaced.
it.each([
  ['/disk', 8, 'person'],
  ['/team', 9, 'team'],
  ['/team/8/member', 8, 'team'],
  ['/team/404', 8, 'person'],
])('begins at %s with the team %i, showing the %s drive', async (path, uin, mode) => {
  localStorage.setItem('zyvo_recent_team_key', 'root 9');
  vi.spyOn(router.options.history, 'location', 'get').mockReturnValue(path);
  const replace = vi.spyOn(router, 'replace').mockResolvedValue();
  await store.dispatch('team/loadUserTeamList');
  expect(store.state.team.curTeamNode?.getTeamUin()).toBe(uin);
  expect(store.state.control).toMatchObject({ diskMode: mode, hasTeam: true });
  expect(replace).toHaveBeenCalledTimes(path === '/team/404' ? 1 : 0);
});

it('gives members and notices only to the team that was asked for them', async () => {
  await store.dispatch('team/loadUserTeamList');
  const [first, second] = store.state.team.teamList;
  await store.dispatch('team/switchTeam', second);
  // Team 8 was asked first and answers only after the switch to 9. Its members belong to its own
  // node; the open team must stay empty and still count as loading.
  letMembersCome[8]!();
  await vi.waitFor(() => expect(uins(first)).toEqual([1, 8]));
  expect([uins(), store.state.team.memberLoadDone]).toEqual([[], false]);
  letMembersCome[9]!();
  await vi.waitFor(() => expect(store.state.team.memberLoadDone).toBe(true));
  expect([uins(), store.state.team.unreadInfo.unread_notice_count]).toEqual([[1, 9], 9]);
  expect(store.getters['team/curMember']?.getName()).toBe('member 1');
});

it('tells how much space the team uses whenever the drive asks for its own', async () => {
  await store.dispatch('team/loadUserTeamList');
  await store.dispatch('team/switchTeam', store.state.team.teamList[0]);
  // Changed only after the switch, so 500 can come from no earlier request.
  usedSpace = 500;
  await store.dispatch('userInfo/loadSpaceFlowInfo');
  const used = () => store.state.team.curTeamNode?.getTeamData().used_space;
  await vi.waitFor(() => expect(used()).toBe(500));
});

it('follows what happens to teams elsewhere, and keeps the one that is open', async () => {
  const all = teams;
  teams = [];
  await store.dispatch('team/loadUserTeamList');
  expect(store.state.control.hasTeam).toBe(false);
  teams = all.slice(0, 1);
  // The user had no team until now, so the first one found is also opened.
  await store.dispatch('team/catchUp');
  const open = store.state.team.curTeamNode!;
  expect([open.getTeamUin(), open.hasTeamAuth('TEAM_MANAGE')]).toEqual([8, true]);
  expect(store.state.control.hasTeam).toBe(true);

  // A new record for the same uin: the node must take over its rights and yet remain the object
  // that is open.
  teams = [{ ...team(8), zyvo_team_dir_info: { auth_level: 40 } }, team(9)];
  await store.dispatch('team/catchUp');
  expect(store.state.team.teamList.map((each) => each.getTeamUin())).toEqual([8, 9]);
  expect(store.state.team.teamList[0]).toBe(open);
  expect(open.hasTeamAuth('TEAM_MANAGE')).toBe(false);

  const unread = () => store.state.team.unreadInfo.unread_notice_count;
  // The count is set to 0 by hand, so that an 8 can only mean that `catchUp` has asked for it
  // again.
  store.commit('team/setUnreadInfo', { unread_notice_count: 0 });
  await store.dispatch('team/catchUp');
  await vi.waitFor(() => expect(unread()).toBe(8));
});

it('finds the teams once the service can be reached, and tells only once that it can’t', async () => {
  const told = vi.spyOn(zvToast, 'error').mockImplementation(() => {});
  isAway = true;
  await store.dispatch('team/loadUserTeamList');
  // This second failure in a row is to stay silent; the toast of the first is the only one.
  await store.dispatch('team/catchUp');
  isAway = false;
  await store.dispatch('team/catchUp');
  expect(store.state.team.teamList).toHaveLength(2);
  expect(told).toHaveBeenCalledOnce();
});

it('leads out of the open team once a refusal shows that the user is in it no more', async () => {
  const switchModule = vi.fn();
  (store as unknown as Store<unknown>).registerModule('nav', {
    namespaced: true,
    mutations: { switchModule },
  });
  const told = vi.spyOn(zvToast, 'warn').mockImplementation(() => {});
  registerTeamSpaces();
  await store.dispatch('team/loadUserTeamList');
  await store.dispatch('team/switchTeam', store.state.team.teamList[1]);
  // From here on the list lacks team 9 as well, which bears out the refusal that follows.
  teams = [team(8)];
  const answered: string[] = [];
  // Notes the name of a dialog once it has its answer, which shows which dialogs were closed and
  // which stay open.
  const open = (name: string, isOfWindow = false) =>
    void openDialog(defineComponent({ render: () => null }), () => ({}), {
      isOfWindow,
    }).answer.then(() => answered.push(name));
  const button = document.body.appendChild(document.createElement('button'));
  button.addEventListener('click', () => {
    // Of the three dialogs only this one may close. The help belongs to the window, and the one
    // opened outside the click has nothing to do with the team.
    open('about a member');
    open('help', true);
  });
  open('of the own drive');
  button.click();
  const name = document.body.appendChild(document.createElement('input'));
  // The field loses the focus while the user is led out. At that moment the place must still be
  // team 9, so that something saved on blur goes to the team it was typed for.
  const teamOfName = new Promise((resolve) =>
    name.addEventListener('blur', () => resolve(here().team?.getTeamUin())),
  );
  name.focus();
  const menuGone = vi.fn();
  zvContextmenu.show({ items: [{ name: '移动到' }], position: { x: 0, y: 0 }, hide: menuGone });
  // This refusal starts it all; the caller still gets it as a rejection.
  await expect(teamServices.ofTeam(9).createGroup({ groupName: 'a' })).rejects.toBeDefined();
  await vi.waitFor(() => expect(switchModule).toHaveBeenCalled());
  expect([await teamOfName, answered]).toEqual([9, ['about a member']]);
  expect(menuGone).toHaveBeenCalled();
  expect(told.mock.calls).toEqual([[expect.objectContaining({ actionText: '知道了' })]]);
  // The own drive is shown by now, so a key pressed for the team, such as Delete, must be stopped
  // before it gets to the listeners here.
  const pressed = vi.fn();
  document.body.addEventListener('keydown', pressed);
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Delete' }));
  expect(pressed).not.toHaveBeenCalled();
  expect([store.state.control.diskMode, store.state.team.curTeamNode]).toEqual([
    'person',
    undefined,
  ]);
});

it('leaves the keyboard with who types in their own drive when they are put out of a team', async () => {
  await store.dispatch('team/loadUserTeamList');
  const name = document.body.appendChild(document.createElement('input'));
  name.focus();
  // The current team 8 disappears. Unlike in the test before, the field isn't part of the team, so
  // it has to keep the focus.
  teams = [team(9)];
  await store.dispatch('team/catchUp');
  expect(store.state.team.curTeamNode).toBeUndefined();
  expect(document.activeElement).toBe(name);
});

it('follows rights that others change, told by a notice, and asks again only after a newer one', async () => {
  await store.dispatch('team/loadUserTeamList');
  await store.dispatch('team/switchTeam', store.state.team.teamList[0]);
  const mayManage = () => store.state.team.curTeamNode!.hasTeamAuth('TEAM_MANAGE');
  // The count arrives after the switch has ended. It must be there first, as `followNotices` is
  // about what is newer than the stored one.
  await vi.waitFor(() => expect(store.state.team.unreadInfo.unread_notice_count).toBe(8));
  await store.dispatch('team/followNotices');
  expect(mayManage()).toBe(true);

  teams = [{ ...team(8), zyvo_team_dir_info: { auth_level: 40 } }];
  // The service goes on answering 8, so a stored 7 makes that one notice more than is known. The
  // rights are then read again, and level 40 takes the place of 20.
  store.commit('team/setUnreadInfo', { unread_notice_count: 7 });
  await store.dispatch('team/followNotices');
  expect(mayManage()).toBe(false);
});
