/**
 * A caller whose proof names a link reads by `linkRule.ts` alone: the link's items and what lies below them,
 * less `store.apartFolders`, while the link lives, its password is the one that was given, and its maker may
 * read the items. In a team it ends with its maker's membership. Every download and thumbnail address carries
 * that proof, so whatever ends a link ends them all. `linkLevels.ts` says what visitors may do; their uploads
 * come in its maker's name. `ShareGate` lets people in, counts them, and slows down guessing from each
 * network, for commands and for the page `/s/<key>`. A key of the clipboard stands where a link's key may,
 * and opens items to their own user for a day.
 */
import { join } from 'node:path';
import type { DeliveryPart } from '../deliveries';
import type { ServiceCore, ServicePart } from '../part';
import { pageRoads } from '../site/visit';
import { clipboardCommands } from './clipboard';
import { guestCommands } from './guestCommands';
import { linkRule } from './linkRule';
import { ownerCommands } from './ownerCommands';
import { forwardToDocument } from './pages/documentAddresses';
import { linkRoutes, type InvitationPage } from './pages/linkRoutes';
import { passOnRoutes } from './pages/passOnPages';
import { qrRoutes } from './qrCode';
import { Saving } from './saving';
import { ShareGate } from './shareGate';
import { SharePasswords } from './sharePasswords';

/** Share links, and the ways by which they are passed on. */
export function startShares(
  core: ServiceCore,
  deliveries: DeliveryPart,
  showInvitation: InvitationPage,
): ServicePart {
  core.rights.defineLinks(linkRule(core));
  const passwords = new SharePasswords(join(core.dataFolder, 'shares.key'));
  const gate = new ShareGate(core, passwords);
  const saving = new Saving(core, gate);
  const guests = guestCommands(core, gate, saving);
  return {
    commands: { ...ownerCommands(passwords), ...guests.commands, ...clipboardCommands },
    slowCommands: guests.slowCommands,
    roads: {
      ...pageRoads(core, {
        ...linkRoutes(gate, saving, deliveries, showInvitation),
        ...passOnRoutes,
        ...qrRoutes,
      }),
      '/**': (_request, response, url, key) => forwardToDocument(response, url, key),
    },
  };
}
