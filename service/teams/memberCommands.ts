/*
 * Answers the client's commands that list, add, change and remove the members of a team and its
 * member groups. A command first finds the team through requireTeam, or through requireManagedTeam
 * where managing is needed, then looks up the members or groups it was given, and does its work
 * through store.teams. Whatever does not fit is thrown as a Refusal with a result code. Raising,
 * lowering and removing members can also send notices, and that ties the order of the steps here
 * to what sendNotice reads from the store.
 */
import { resultCodes, type TeamGroupItem } from '@protocol';
import type { CommandContext, Commands } from '../commands/command';
import { nameTooLong, Refusal } from '../refusal';
import type { Store } from '../store';
import { isUnseen } from '../store/names';
import { TeamLevel, type Team, type TeamGroup, type TeamMember } from '../store/teams';
import { requireManagedTeam, requireTeam } from './access';
import { NoticeType, sendNotice } from './notices';

const LONGEST_NAME = 255;
/**
 * The op_type that puts members into a group; any other value takes them out.
 */
const PUT_IN = 1;

/** The commands about a team's members and member groups. */
export const memberCommands: Commands = {
  ZyvoTeamUserAndGroupGet(context, { filter_all_member_group: withoutAll }) {
    const { teams } = context.store;
    const { space } = requireTeam(context).team;
    // Fetched once for the whole team and keyed by the member's id, not by uin.
    const groups = teams.groupNumbers(space);
    return {
      team_member_info_list: teams.members(space).map((member) => ({
        member_uin: member.uin,
        record_name: member.name,
        inviter_uin: member.inviter ?? undefined,
        join_time: member.joined,
        auth_level: member.level,
        is_creater: member.level === TeamLevel.creator,
        group_id_list: groups.get(member.id),
      })),
      member_group_info_list: teams
        .groups(space)
        .filter(({ number }) => !withoutAll || number !== 0)
        .map(groupItem),
    };
  },

  ZyvoTeamUserAdd(context, { user_uin_list = [] }) {
    const { store, account } = context;
    const { team } = requireManagedTeam(context);
    // Repeated numbers and present members drop out first, so they take up no places: [5, 5, 7]
    // with 7 already in the team leaves one to join.
    const added = [...new Set(user_uin_list)].filter((uin) => !store.teams.member(team.space, uin));
    // One unknown account refuses the whole request before anybody has joined.
    if (!added.every((uin) => store.accounts.byUin(uin))) {
      throw new Refusal(resultCodes.noTeamMember, '该账号不存在');
    }
    checkFreePlaces(store, team, added.length);
    for (const uin of added) store.teams.join(team.space, uin, account.uin);
    return {};
  },

  // Name and level are changed independently, and a field left out stays as it is. Members may
  // rename themselves, while other names and all levels need a manager.
  ZyvoTeamUserModify(context, { user_uin, record_name: name, auth_level: level }) {
    const { store } = context;
    const { team, member: caller } = requireTeam(context);
    const member = requireMember(store, team, user_uin);
    const isCreator = member.level === TeamLevel.creator;
    // A smaller level means more rights, so this holds for the creator too.
    const isManager = caller.level <= TeamLevel.manager;
    if (name !== undefined) {
      if (member.id !== caller.id && (isCreator || !isManager)) {
        throw new Refusal(resultCodes.notAllowed);
      }
      checkName(name);
      store.teams.renameMember(member, name);
    }
    if (level !== undefined) {
      // The creator's level is fixed, even when the creator asks.
      if (isCreator || !isManager) throw new Refusal(resultCodes.notAllowed);
      if (level !== TeamLevel.manager && level !== TeamLevel.edit) {
        throw new Refusal(resultCodes.badRequest);
      }
      // Setting the level that a member already has tells nobody.
      if (level !== member.level) {
        // Must come before sendNotice, which reads the stored level to decide whether the member
        // receives the wishes still open.
        store.teams.setLevel(member, level);
        const deed = level === TeamLevel.manager ? '将你设为团队管理员' : '取消了你的团队管理员';
        const text = `${caller.name}${deed}`;
        const type = NoticeType.role;
        sendNotice(store, { space: team.space, type, text, by: caller.uin, to: [member.uin] });
      }
    }
    return {};
  },

  ZyvoTeamUserBatchDelete(context, { user_uin_list = [] }) {
    const { store, account } = context;
    const { team } = requireManagedTeam(context);
    // The Set matters: a number given twice would no longer be found as a member the second time
    // round.
    for (const uin of new Set(user_uin_list)) {
      const member = requireMember(store, team, uin);
      // Managers have to be set back to editing before they can be removed; the creator cannot be.
      if (member.level <= TeamLevel.manager) throw new Refusal(resultCodes.notAllowed);
      store.teams.remove(member);
      if (!store.teamInvitations.closeAllTo(member)) continue;
      sendNotice(store, {
        space: team.space,
        type: NoticeType.invitation,
        text: `${member.name}被移出团队，其加入时使用的邀请链接已对所有人失效`,
        by: account.uin,
        to: [account.uin, member.inviter!],
      });
    }
    return {};
  },

  ZyvoTeamMemberGroupAdd(context, { member_group_name: name = '' }) {
    const { teams } = context.store;
    const { space } = requireManagedTeam(context).team;
    checkGroupName(context, space, name);
    return { member_group_info: groupItem(teams.addGroup(space, name)) };
  },

  ZyvoTeamGroupModify(context, { member_group_id, member_group_name: name = '' }) {
    const { space } = requireManagedTeam(context).team;
    const group = requireOwnGroup(context, space, member_group_id);
    // Without this comparison, a group that keeps its name would find that name taken by itself.
    if (name !== group.name) checkGroupName(context, space, name);
    context.store.teams.renameGroup(group, name);
    return {};
  },

  ZyvoTeamMemberGroupDel(context, { member_group_id }) {
    const { space } = requireManagedTeam(context).team;
    context.store.teams.removeGroup(requireOwnGroup(context, space, member_group_id));
    return {};
  },

  ZyvoTeamGroupMemberOp(context, { member_group_id, member_uin_list = [], op_type }) {
    const { store } = context;
    const { team } = requireManagedTeam(context);
    const group = requireOwnGroup(context, team.space, member_group_id);
    for (const uin of member_uin_list) {
      const member = requireMember(store, team, uin);
      if (op_type === PUT_IN) store.teams.putIntoGroup(group, member);
      else store.teams.takeFromGroup(group, member);
    }
    return {};
  },
};

/** Refuses more new members than the team has places for. */
export function checkFreePlaces({ teams }: Store, team: Team, joining: number): void {
  // Filling the last place is allowed: with most_members 10 and 8 present, 2 may join and 3 may
  // not. Callers leave out those who are already members, who would otherwise count twice.
  if (teams.count(team.space) + joining > team.most_members) {
    throw new Refusal(resultCodes.teamFull);
  }
}

export function requireMember({ teams }: Store, { space }: Team, uin = 0): TeamMember {
  const member = teams.member(space, uin);
  if (!member) throw new Refusal(resultCodes.noTeamMember);
  return member;
}

export function groupItem({ number, name, members }: TeamGroup): TeamGroupItem {
  return { member_group_id: number, member_group_name: name, member_num: members };
}

/** A group that managers made. Nobody changes the one that holds everybody. */
function requireOwnGroup({ store }: CommandContext, space: number, number = 0): TeamGroup {
  // Number 0 is the group of everybody. A request without a number also ends up here as 0 and gets
  // the same refusal.
  const group = number === 0 ? undefined : store.teams.group(space, number);
  if (!group) throw new Refusal(resultCodes.teamGroupGone);
  return group;
}

function checkGroupName({ store }: CommandContext, space: number, name: string): void {
  checkName(name);
  const isTaken = store.teams.groups(space).some((group) => group.name === name);
  if (isTaken) throw new Refusal(resultCodes.teamGroupNameTaken);
}

/** Names of teams' members and groups never become names of files. */
function checkName(name: string): void {
  if (isUnseen(name)) throw new Refusal(resultCodes.nameEmpty);
  // Counts UTF-16 units, so 255 letters pass, 256 do not, and an emoji takes at least two in most
  // cases.
  if (name.length > LONGEST_NAME) throw nameTooLong(`${LONGEST_NAME}个字符`);
}
