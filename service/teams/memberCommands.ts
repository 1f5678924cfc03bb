import type { TeamGroupItem } from '@protocol';
import type { Commands } from '../commands/command';
import { TeamLevel, type TeamGroup } from '../store/teams';
import { requireTeam } from './access';

/** The commands about a team's members and member groups. */
export const memberCommands: Commands = {
  ZyvoTeamUserAndGroupGet(context, { filter_all_member_group: withoutAll }) {
    const { teams } = context.store;
    const { space } = requireTeam(context).team;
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
};

function groupItem({ number, name, members }: TeamGroup): TeamGroupItem {
  return { member_group_id: number, member_group_name: name, member_num: members };
}
