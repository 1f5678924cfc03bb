import { joinCommands } from '../commands/command';
import type { ServiceCore, ServicePart } from '../part';
import { TEAM_SPACE } from '../store/teams';
import { memberCommands } from './memberCommands';
import { noticeCommands } from './notices';
import { PhoneProofs } from './phoneProofs';
import { teamCommands } from './teamCommands';
import { teamRule } from './teamRule';
import { verifyCommands } from './verifyCodes';

/** Team spaces. `roads` are the parts whose commands give out uploads, downloads and previews. */
export function startTeams(core: ServiceCore, _roads: ServicePart[]): ServicePart {
  const { store, rights, now } = core;
  const phoneProofs = new PhoneProofs(now);
  rights.define(TEAM_SPACE, teamRule(store));
  return {
    commands: joinCommands([teamCommands, memberCommands, noticeCommands]),
    slowCommands: verifyCommands(core, phoneProofs),
    tidy: () => store.teamNotices.removeUnheld(),
  };
}
