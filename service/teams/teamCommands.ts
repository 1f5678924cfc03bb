/*
 * Answers the commands that list a user's teams, describe one team and change its settings.
 * Changes go to the store once the caller's level has been checked, and the two functions at the
 * end turn a stored team into the shape that clients get. A lower number is a higher level here,
 * so a check for too little power asks whether the level is greater.
 */
import { resultCodes, type TeamData, type TeamItem } from '@protocol';
import type { CommandContext, Commands } from '../commands/command';
import { dirItem } from '../commands/items';
import { isMailAddress, isPhoneNumber } from '../outbox';
import { Refusal } from '../refusal';
import { checkName } from '../store/names';
import { TeamLevel, type Team } from '../store/teams';
import { requireTeam } from './access';
import type { PhoneProofs } from './phoneProofs';

/** The commands about teams as a whole. */
export const teamCommands = (phoneProofs: PhoneProofs): Commands => ({
  ZyvoTeamListGet(context) {
    // Asking for the teams of this account guarantees that `teamItem` finds the caller as a member
    // of each.
    const teams = context.store.teams.ofMember(context.account.uin);
    return { user_team_data_list: teams.map((team) => teamItem(context, team)) };
  },

  ZyvoTeamTeamDataGet: (context) => ({
    team_data: teamData(context, requireTeam(context).team),
  }),

  ZyvoTeamModifyTeam(context, request) {
    const { store } = context;
    const { team, member } = requireTeam(context);
    const { team_name: name, mail_addr: mail, phone_number: phone } = request;
    const { view_watermark_flag: onViews, share_watermark_flag: onShares } = request;
    // Sending a mail address or a phone number, even an empty one, makes this a matter for the
    // creator alone. Otherwise managers may change the name and the watermarks.
    const isOfCreator = mail !== undefined || phone !== undefined;
    if (member.level > (isOfCreator ? TeamLevel.creator : TeamLevel.manager)) {
      throw new Refusal(resultCodes.notAllowed);
    }
    if (name !== undefined) {
      checkName(name);
      // The new name is written by renaming the team's top folder; it is not among the fields
      // passed to `change` below.
      store.folders.rename(team.top_folder, name);
    }
    // An empty mail address skips this check and is passed on, whereas an empty phone number still
    // has to pass its own.
    if (mail && !isMailAddress(mail)) throw new Refusal(resultCodes.badMailAddress);
    if (phone !== undefined) {
      if (!isPhoneNumber(phone)) throw new Refusal(resultCodes.badPhoneNumber);
      // The proof is asked for after the number has passed its check, so a malformed number is
      // refused without touching it.
      if (!phoneProofs.use(member.uin, team.space)) {
        throw new Refusal(resultCodes.teamPhoneUnproved);
      }
    }
    // A flag that was not sent stays undefined, which keeps it apart from one switched off. Sent
    // ones are stored as 1 or 0, and `teamData` turns them back by comparing with 1.
    store.teams.change(team.space, {
      mail,
      phone,
      view_watermark: onViews === undefined ? undefined : Number(onViews),
      share_watermark: onShares === undefined ? undefined : Number(onShares),
    });
    return {};
  },
});

/**
 * The caller must be a member of the team, since their name and level are read without a check.
 * The owner is looked up as a member too.
 */
function teamItem(context: CommandContext, team: Team): TeamItem {
  const { folders, teams } = context.store;
  const member = teams.member(team.space, context.account.uin)!;
  const { dir_key, pdir_key, ppdir_key, dir_name } = dirItem(
    context,
    folders.byId(team.top_folder)!,
  );
  return {
    team_uin: team.space,
    team_name: team.name,
    manager_uin: team.owner,
    manager_name: teams.member(team.space, team.owner)!.name,
    record_name: member.name,
    team_data: teamData(context, team),
    can_change_watermark: member.level <= TeamLevel.manager,
    dir_key,
    pdir_key,
    ppdir_key,
    dir_name,
    zyvo_team_dir_info: { auth_level: member.level, member_num: teams.count(team.space) },
  };
}

function teamData({ store }: CommandContext, team: Team): TeamData {
  return {
    team_name: team.name,
    creater_uin: team.owner,
    creater_name: store.teams.member(team.space, team.owner)!.name,
    mail_addr: team.mail,
    phone_number: team.phone,
    view_watermark_flag: team.view_watermark === 1,
    share_watermark_flag: team.share_watermark === 1,
    used_space: team.used_space,
    total_space: team.total_space,
    member_num: store.teams.count(team.space),
    max_member_num: team.most_members,
    expired_time: 0,
  };
}
