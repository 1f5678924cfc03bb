import type { ExtReqHead } from '@protocol';
import { TeamLevel } from '../store/teams';
import type { TestService, TestUser } from '../testing';

export interface TestTeam {
  /** The team's number, which is also the id of its space. */
  uin: number;
  /** Goes with each request about the team. */
  head: ExtReqHead;
  /** Key of the team's top folder. */
  top: string;
  /** Makes a folder at the top, or in another one, and gives members a level on it. Answers its key. */
  addFolder(name: string, levels?: [TestUser, number][], parent?: string): string;
}

/** A team of the creator with members; those named as managers manage it too. */
export function addTeam(
  { store }: TestService,
  name: string,
  creator: TestUser,
  members: TestUser[] = [],
  managers: TestUser[] = [],
): TestTeam {
  const { teams, teamLevels, folders } = store;
  const { space } = teams.add(creator.tickets.uin, name, '13800000000');
  const memberOf = ({ tickets }: TestUser) => teams.member(space, tickets.uin)!;
  for (const { tickets } of [...managers, ...members]) teams.join(space, tickets.uin);
  for (const manager of managers) teams.setLevel(memberOf(manager), TeamLevel.manager);
  const top = folders.byId(teams.ofSpace(space)!.top_folder)!;
  return {
    uin: space,
    head: { buss_type: 10001, zyvo_team_info: { team_uin: space } },
    top: top.key,
    addFolder(folderName, levels = [], parent = top.key) {
      const folder = folders.add(folders.byKey(parent)!, folderName, creator.tickets.uin);
      for (const [user, level] of levels) {
        teamLevels.set(folder, { member: memberOf(user).id }, level);
      }
      return folder.key;
    },
  };
}
