/**
 * A group is a space on its owner's quota. Its commands check the group that the request names and call the
 * drive's own; `groupRule` decides the rest, so every address ends with the membership. An invitation is a
 * share link that opens nothing and ends with its maker's membership.
 */
import { joinCommands, type Commands } from '../commands/command';
import type { ServiceCore, ServicePart } from '../part';
import { GROUP_SPACE } from '../store/groups';
import { contentCommands, contentListing } from './contentCommands';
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
    slowCommands: contentListing,
    tidy: () => store.groups.removeClearedSpaces(),
  };
}
