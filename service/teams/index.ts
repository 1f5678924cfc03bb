import { joinCommands } from '../commands/command';
import type { ServiceCore, ServicePart } from '../part';
import { TEAM_SPACE } from '../store/teams';
import { memberCommands } from './memberCommands';
import { teamCommands } from './teamCommands';
import { teamRule } from './teamRule';

/** Team spaces. `roads` are the parts whose commands give out uploads, downloads and previews. */
export function startTeams({ store, rights }: ServiceCore, _roads: ServicePart[]): ServicePart {
  rights.define(TEAM_SPACE, teamRule(store));
  return { commands: joinCommands([teamCommands, memberCommands]) };
}
