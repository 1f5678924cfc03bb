import { resultCodes, type TeamDirUser } from '@protocol';
import { requireFolder } from '../commands/access';
import type { CommandContext, Commands } from '../commands/command';
import { mapInSteps } from '../commands/inSteps';
import { Refusal } from '../refusal';
import type { Folder } from '../store/folders';
import type { LevelHolder } from '../store/teamLevels';
import { TeamLevel, type Team, type TeamMember } from '../store/teams';
import { groupItem, requireMember } from './memberCommands';
import { NoticeType, sendNotice } from './notices';

const Change = { add: 1, setLevel: 2, takeOff: 3 } as const;
const HolderType = { group: 1, member: 2 } as const;

const levelNames: Record<number, string> = {
  [TeamLevel.edit]: '可编辑',
  [TeamLevel.upload]: '可上传',
  [TeamLevel.read]: '可查看',
};

/** The commands that say, and change, who may do what in a team's folders. */
export const levelCommands: Commands = {
  *ZyvoTeamDirBasicInfoBatchGet(context, { dir_key_list }) {
    return {
      dir_basic_info_list: yield* mapInSteps(dir_key_list, (dir_key) => {
        const { folder } = requireTeamFolder(context, dir_key);
        const holders = context.store.teamLevels.holders(folder);
        const from = (least: number, most: number) =>
          holders.filter(({ level }) => level >= least && level <= most).map(holderItem);
        return {
          dir_key,
          manager_info_list: from(TeamLevel.creator, TeamLevel.owner),
          can_edit_member_info_list: from(TeamLevel.edit, TeamLevel.edit),
          can_upload_member_info_list: from(TeamLevel.upload, TeamLevel.upload),
          can_read_member_info_list: from(TeamLevel.read, TeamLevel.read),
        };
      }),
    };
  },

  ZyvoTeamDirUserList(context, { dir_key, offset = 0, count }) {
    const { folder } = requireTeamFolder(context, dir_key);
    const holders = context.store.teamLevels.holders(folder);
    const end = count ? offset + count : undefined;
    return { dir_user_info_list: holders.slice(offset, end).map(holderItem) };
  },

  ZyvoTeamDirUserBatchOp(context, request) {
    const { store, account } = context;
    const { teams, teamLevels } = store;
    const { folder, team } = requireTeamFolder(context, request.dir_key);
    if (teamLevels.of(account.uin, folder)! > TeamLevel.owner || folder.id === team.top_folder) {
      throw new Refusal(resultCodes.notAllowed);
    }
    const { op_type: change, auth_level = TeamLevel.read, need_recursion } = request;
    const members = (request.member_uin_list ?? []).map((uin) => requireMember(store, team, uin));
    const groups = (request.member_group_id_list ?? []).map((number) => {
      const group = teams.group(team.space, number);
      if (!group) throw new Refusal(resultCodes.teamGroupGone);
      return group;
    });
    const caller = teams.member(team.space, account.uin)!;

    if (change === Change.setLevel && auth_level === TeamLevel.owner) {
      if (members.length !== 1 || groups.length > 0) throw new Refusal(resultCodes.badRequest);
      const former = teamLevels.ownerAt(folder);
      if (former === members[0].id) return {};
      teamLevels.set(folder, { member: members[0].id }, TeamLevel.owner);
      if (former) teamLevels.set(folder, { member: former }, TeamLevel.edit);
      tell(context, caller, folder, members, `将文件夹“${folder.name}”移交给你`);
      return {};
    }

    const isFixed = ({ uin }: TeamMember) =>
      (teamLevels.of(uin, folder) ?? TeamLevel.read) <= TeamLevel.owner;
    if (members.some(isFixed)) throw new Refusal(resultCodes.teamFolderFixed);
    const isKnown = (Object.values(Change) as (number | undefined)[]).includes(change);
    if (!isKnown || !(auth_level in levelNames)) throw new Refusal(resultCodes.badRequest);
    const holders = [
      ...members.map(({ id }) => ({ member: id })),
      ...groups.map(({ id }) => ({ group: id })),
    ];
    for (const holder of holders) {
      if (change === Change.takeOff) teamLevels.takeOff(folder, holder);
      else teamLevels.set(folder, holder, auth_level);
      if (need_recursion) teamLevels.dropBelow(folder, holder);
    }
    const text =
      change === Change.takeOff
        ? `取消了你在文件夹“${folder.name}”的权限`
        : `将你在文件夹“${folder.name}”的权限设为“${levelNames[auth_level]}”`;
    const concerned = [...members, ...groups.flatMap((group) => teams.membersOfGroup(group))];
    // Managers may do everything, whatever is set.
    const others = concerned.filter(({ level }) => level > TeamLevel.manager);
    tell(context, caller, folder, others, text);
    return {};
  },
};

function requireTeamFolder(
  context: CommandContext,
  key: string | undefined,
): { folder: Folder; team: Team } {
  const folder = requireFolder(context, 'read', key);
  const team = context.store.teams.ofSpace(folder.space);
  if (!team) throw new Refusal(resultCodes.notInTeam);
  return { folder, team };
}

function tell(
  { store }: CommandContext,
  caller: TeamMember,
  { space }: Folder,
  members: TeamMember[],
  text: string,
): void {
  const to = [...new Set(members.map(({ uin }) => uin))].filter((uin) => uin !== caller.uin);
  if (to.length === 0) return;
  const notice = { space, type: NoticeType.folder, text: `${caller.name}${text}` };
  sendNotice(store, { ...notice, by: caller.uin, to });
}

function holderItem({ group, member, level }: LevelHolder): TeamDirUser {
  if (member) {
    const { uin, name } = member;
    return { type: HolderType.member, member_uin: uin, record_name: name, auth_level: level };
  }
  const { member_num, ...named } = groupItem(group);
  return { type: HolderType.group, ...named, group_member_num: member_num, auth_level: level };
}
