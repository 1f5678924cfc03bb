import { joinCommands, type Commands } from '../commands/command';
import type { ServiceCore, ServicePart } from '../part';
import { GROUP_SPACE } from '../store/groups';
import { contentCommands } from './contentCommands';
import { groupCommands } from './groupCommands';
import { groupRule } from './groupRule';

export { showInvitation } from './invitationPage';

/** Shared groups. `roads` are the parts whose commands give out uploads, downloads and previews. */
export function startGroups({ store, rights }: ServiceCore, roads: ServicePart[]): ServicePart {
  rights.define(GROUP_SPACE, groupRule(store));
  const roadCommands = joinCommands<Commands>(roads.map(({ commands }) => commands));
  return {
    whenFrozen: 'closed',
    commands: joinCommands([groupCommands, contentCommands(roadCommands)]),
    tidy: () => store.groups.removeClearedSpaces(),
  };
}
