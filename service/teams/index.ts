/**
 * A team is a space with its own quota, made by `store.teams`. Who may do what stands on its folders:
 * `store.teamLevels.of(uin, item)` answers a person's level on an item (none: it doesn't exist for them),
 * and `teamRule` turns it into rights, so ordinary commands need nothing more. Owners and closed folders
 * stay what they are when items move or are copied (`store.teamPassages`).
 *
 * - A command that names no item begins with `requireTeam` or `requireManagedTeam`.
 * - Lists, copies and archives hold what `rights.sightIn` says: a folder whose parent is hidden from its
 *   member stands in the nearest one that is not.
 * - `recordDeed` of `log.ts` hears of all that is done to items; `sendNotice` of `notices.ts` tells members
 *   of what concerns them.
 * - Tests make a team with `addTeam` of `testing.ts` and send `team.head` along.
 */
import { joinCommands, type Commands } from '../commands/command';
import type { ServiceCore, ServicePart } from '../part';
import { pageRoads } from '../site/visit';
import { TEAM_SPACE } from '../store/teams';
import { contentCommands, teamListingCommands } from './contentCommands';
import { invitationCommands } from './invitationCommands';
import { showTeamInvitation } from './invitationPage';
import { levelCommands } from './levelCommands';
import { logCommands } from './logCommands';
import { memberCommands } from './memberCommands';
import { newTeamRoutes } from './newTeamPage';
import { noticeCommands } from './notices';
import { PhoneProofs } from './phoneProofs';
import { slowTeamRecycleBinCommands, teamRecycleBinCommands } from './recycleBinCommands';
import { teamCommands } from './teamCommands';
import { teamRule } from './teamRule';
import { verifyCommands } from './verifyCodes';

/** Team spaces. `roads` are the parts whose commands give out uploads, downloads and previews. */
export function startTeams(core: ServiceCore, roads: ServicePart[]): ServicePart {
  const { store, rights, now } = core;
  const phoneProofs = new PhoneProofs(now);
  rights.define(TEAM_SPACE, teamRule(store));
  const roadCommands = joinCommands<Commands>(roads.map(({ commands }) => commands));
  return {
    whenFrozen: 'open',
    commands: joinCommands([
      teamCommands(phoneProofs),
      memberCommands,
      levelCommands,
      contentCommands(roadCommands),
      noticeCommands,
      teamRecycleBinCommands,
    ]),
    slowCommands: joinCommands([
      teamListingCommands,
      invitationCommands(core),
      verifyCommands(core, phoneProofs),
      logCommands,
      slowTeamRecycleBinCommands,
    ]),
    roads: pageRoads(core, {
      ...newTeamRoutes,
      'GET /invite/*': showTeamInvitation,
      'POST /invite/*': showTeamInvitation,
    }),
    tidy() {
      store.teamInvitations.removeEnded();
      store.teamNotices.removeUnheld();
    },
  };
}
