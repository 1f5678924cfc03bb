/*
 * Tells which members and groups hold which level on a team's folder, previews who gains or loses
 * sight of a folder by a move, and changes levels. A change makes all its checks and works out the
 * new levels before it writes anything; the writing is then passed as a callback to
 * `tellOfChange`, which compares what members may do before and after it and sends notices to
 * those affected. Lower level numbers mean more power, and the comparisons here rest on that.
 */
import { resultCodes, type TeamDirBasicInfo, type TeamDirUser } from '@protocol';
import { requireFolder } from '../commands/access';
import type { CommandContext, Commands } from '../commands/command';
import { checkIsOutside } from '../commands/folders';
import { mapInSteps } from '../commands/inSteps';
import { Refusal } from '../refusal';
import type { Folder } from '../store/folders';
import { Closed } from '../store/levelQueries';
import type { LevelHolder } from '../store/teamLevels';
import { TeamLevel, type Team, type TeamMember } from '../store/teams';
import { groupItem, requireMember } from './memberCommands';
import { NoticeType, sendNotice } from './notices';

/**
 * Values of `op_type` in a request; a number that is not among them is refused.
 */
const Change = { add: 1, setLevel: 2, takeOff: 3 } as const;
const HolderType = { group: 1, member: 2 } as const;

/**
 * Serves two ends: the wording of notices, and the list of levels that `ZyvoTeamDirUserBatchOp`
 * lets anybody set. An entry added here can therefore be requested. The owner's level is left out,
 * as only a handover gives it.
 */
const levelNames: Record<number, string> = {
  [TeamLevel.edit]: '可编辑',
  [TeamLevel.upload]: '可上传',
  [TeamLevel.read]: '可查看',
};

/** The commands that say, and change, who may do what in a team's folders. */
export const levelCommands: Commands = {
  *ZyvoTeamDirBasicInfoBatchGet(context, { dir_key_list, dst_pdir_key }) {
    return {
      dir_basic_info_list: yield* mapInSteps(dir_key_list, (dir_key) => {
        // With a target the answer is the preview of a move, and the lists of holders are not
        // filled.
        if (dst_pdir_key) return sightChange(context, dir_key, dst_pdir_key);
        const { folder } = requireTeamFolder(context, dir_key);
        const holders = context.store.teamLevels.holders(folder);
        // Both bounds are included, so equal bounds pick out a single level.
        const from = (least: number, most: number) =>
          holders.filter(({ level }) => level >= least && level <= most).map(holderItem);
        return {
          dir_key,
          manager_info_list: from(TeamLevel.owner, TeamLevel.owner),
          can_edit_member_info_list: from(TeamLevel.edit, TeamLevel.edit),
          can_upload_member_info_list: from(TeamLevel.upload, TeamLevel.upload),
          can_read_member_info_list: from(TeamLevel.read, TeamLevel.read),
          team_manager_info_list: from(TeamLevel.creator, TeamLevel.manager),
        };
      }),
    };
  },

  ZyvoTeamDirUserList(context, { dir_key, offset = 0, count }) {
    const { folder } = requireTeamFolder(context, dir_key);
    const holders = context.store.teamLevels.holders(folder);
    // A count of 0 or none means up to the end. Offset 20 with count 10 gives the holders 20 to
    // 29.
    const end = count ? offset + count : undefined;
    return { dir_user_info_list: holders.slice(offset, end).map(holderItem) };
  },

  ZyvoTeamDirUserBatchOp(context, request) {
    const { store, account } = context;
    const { teams, teamLevels } = store;
    const { folder, team } = requireTeamFolder(context, request.dir_key);
    // The top folder is refused to everybody, managers too; on other folders it takes at least the
    // owner's level.
    if (teamLevels.of(account.uin, folder)! > TeamLevel.owner || folder.id === team.top_folder) {
      throw new Refusal(resultCodes.notAllowed);
    }
    const { op_type: change, auth_level = TeamLevel.read, need_recursion } = request;
    // One unknown member or group refuses the whole request while nothing is written yet.
    const members = (request.member_uin_list ?? []).map((uin) => requireMember(store, team, uin));
    const groups = (request.member_group_id_list ?? []).map((number) => {
      const group = teams.group(team.space, number);
      if (!group) throw new Refusal(resultCodes.teamGroupGone);
      return group;
    });
    // Setting the owner's level is a handover, which needs exactly one member and no group. It
    // returns before the checks below, which would refuse that level because `levelNames` lacks
    // it.
    if (change === Change.setLevel && auth_level === TeamLevel.owner) {
      if (members.length !== 1 || groups.length > 0) throw new Refusal(resultCodes.badRequest);
      handOver(context, folder, members[0]);
      return {};
    }

    const owners = teamLevels.ownersAround(folder);
    // Managers, and the owners that `ownersAround` names, keep their level whatever is asked; one
    // such member among many refuses the request.
    const isFixed = ({ id, level }: TeamMember) =>
      level <= TeamLevel.manager || owners.includes(id);
    if (members.some(isFixed)) throw new Refusal(resultCodes.teamFolderFixed);
    const isKnown = (Object.values(Change) as (number | undefined)[]).includes(change);
    // The level is checked for a removal as well, though not used there; a request that names none
    // passes with the default.
    if (!isKnown || !(auth_level in levelNames)) throw new Refusal(resultCodes.badRequest);

    const held = teamLevels.holders(folder);
    // `had` differs between the two kinds. For a member it is the level in effect on the folder,
    // which may come from a group; for a group it is the level it is listed with. So a member can
    // have a level without being listed, and `isListed` has to be found separately.
    const chosen = [
      ...members.map(({ id, uin }) => ({
        holder: { member: id },
        isListed: held.some(({ member }) => member?.id === id),
        had: teamLevels.of(uin, folder),
      })),
      ...groups.map(({ id }) => {
        const had = held.find(({ group }) => group?.id === id)?.level;
        return { holder: { group: id }, isListed: had !== undefined, had };
      }),
    ];
    // Another manager may have taken them off meanwhile: a new level would let them in again.
    if (change === Change.setLevel && !chosen.every(({ isListed }) => isListed)) {
      throw new Refusal(resultCodes.teamLevelGone);
    }
    /** Whoever is added may do no less by that than before. */
    const levelAfter = (had = auth_level) =>
      change === Change.add ? Math.min(had, auth_level) : auth_level;
    // Adding somebody who may already edit with the level for reading leaves them at editing, the
    // smaller number; with `had` undefined they get the requested level. Setting takes the
    // requested level even where it is the weaker one. The folders below are gathered now, since
    // `tellOfChange` must know them before the change.
    const changes = chosen.map(({ holder, had }) => ({
      holder,
      level: change === Change.takeOff ? Closed.takenOff : levelAfter(had),
      below: need_recursion ? teamLevels.setBelow(folder, holder) : [],
    }));
    const below = changes.flatMap((each) => each.below);
    // Somebody chosen both directly and through a group appears twice here; the map in
    // `tellOfChange` keeps one entry for each `uin`.
    const concerned = [...members, ...groups.flatMap((group) => teams.membersOfGroup(group))];
    tellOfChange(context, folder, below, concerned, () => {
      for (const { holder, level, below: dropped } of changes) {
        teamLevels.set(folder, holder, level);
        teamLevels.dropIn(dropped, holder);
      }
      // Inside the callback as well, so that what it changes counts in the levels read afterwards.
      if (change === Change.add) for (const group of groups) teamLevels.letIn(folder, group);
    });
    return {};
  },
};

/** The former owner may still edit. */
function handOver(context: CommandContext, folder: Folder, { id, uin }: TeamMember): void {
  const { teams, teamLevels } = context.store;
  const former = teamLevels.ownerAt(folder);
  // Handing a folder to its present owner writes nothing and tells nobody.
  if (former === id) return;
  // Only the former owner is compared before and after; the new one gets a notice of their own
  // below. Without a former owner this list is empty.
  const losing = teams.members(folder.space).filter((member) => member.id === former);
  tellOfChange(context, folder, [], losing, () => {
    teamLevels.set(folder, { member: id }, TeamLevel.owner);
    if (former) teamLevels.set(folder, { member: former }, TeamLevel.edit);
  });
  tell(context, folder, `将文件夹“${folder.name}”移交给你`, [uin]);
}

/**
 * Tells the members whose level changes, there or in one of the folders `below`, which one they have
 * then: some keep what another group gives them, and managers may do everything.
 */
function tellOfChange(
  context: CommandContext,
  folder: Folder,
  below: number[],
  members: TeamMember[],
  change: () => void,
): void {
  const { folders, teamLevels } = context.store;
  // The folder itself comes first and a `Set` keeps that order, so `levels[0]` below is the level
  // on the folder named in the notice.
  const changing = [...new Set([folder.id, ...below])].map((id) => folders.byId(id)!);
  const levelsOf = (uin: number) => changing.map((each) => teamLevels.of(uin, each));
  // Has to be read before `change()` runs; afterwards the old levels could no longer be found.
  const before = new Map(members.map(({ uin }) => [uin, levelsOf(uin)]));
  change();
  const told = new Map<string, number[]>();
  for (const [uin, former] of before) {
    const levels = levelsOf(uin);
    // Whoever has the same level in each of these folders as before hears nothing, for instance a
    // member taken off who keeps the same level through a group.
    if (levels.every((level, place) => level === former[place])) continue;
    // No level on the folder means that the right was withdrawn. A level without an entry in
    // `levelNames` is worded as the owner's.
    const text = levels[0]
      ? `将你在文件夹“${folder.name}”的权限设为“${levelNames[levels[0]] ?? '所有者'}”`
      : `取消了你在文件夹“${folder.name}”的权限`;
    // Members with the same outcome share a text and thereby one notice.
    told.set(text, [...(told.get(text) ?? []), uin]);
  }
  for (const [text, uins] of told) tell(context, folder, text, uins);
}

function requireTeamFolder(
  context: CommandContext,
  key: string | undefined,
): { folder: Folder; team: Team } {
  // Asks for the right to read only; a command that changes something has to check for more
  // itself.
  const folder = requireFolder(context, 'read', key);
  const team = context.store.teams.ofSpace(folder.space);
  if (!team) throw new Refusal(resultCodes.notInTeam);
  return { folder, team };
}

/** The folder may lie in the recycle bin, from which it is about to come back. */
function sightChange(context: CommandContext, key: string, targetKey: string): TeamDirBasicInfo {
  const { store, rights, caller } = context;
  const { folder: target } = requireTeamFolder(context, targetKey);
  const folder = store.folders.byKey(key);
  // Covers an unknown key too. Both folders must belong to one team, and a folder of another is
  // answered as if it were gone.
  if (folder?.space !== target.space) throw new Refusal(resultCodes.folderGone);
  rights.check(caller, 'read', folder, resultCodes.folderGone);
  // Stands before the comparison of sight, which makes sense only for a move that can be made.
  checkIsOutside(context, folder, target);
  const { gaining, losing } = store.teamPassages.sightChange(caller.uin, folder, target);
  const brief = ({ uin, name }: TeamMember) => ({ uin, nickname: name });
  return {
    dir_key: key,
    gaining_sight_list: gaining.map(brief),
    losing_sight_list: losing.map(brief),
  };
}

function tell(context: CommandContext, folder: Folder, text: string, members: number[]): void {
  const { store, account } = context;
  const { space, key } = folder;
  // Nobody is told of what they did themselves. If no one else remains, no notice is stored.
  const to = members.filter((uin) => uin !== account.uin);
  if (to.length === 0) return;
  const { name } = store.teams.member(space, account.uin)!;
  const notice = { space, type: NoticeType.folder, text: `${name}${text}`, folder: key };
  sendNotice(store, { ...notice, by: account.uin, to });
}

function holderItem({ group, member, level }: LevelHolder): TeamDirUser {
  if (member) {
    const { uin, name } = member;
    return { type: HolderType.member, member_uin: uin, record_name: name, auth_level: level };
  }
  // The group's item calls the count `member_num`, this answer `group_member_num`; its other
  // fields pass through unchanged.
  const { member_num, ...named } = groupItem(group);
  return { type: HolderType.group, ...named, group_member_num: member_num, auth_level: level };
}
