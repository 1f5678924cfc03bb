import { join } from 'node:path';
import type { ServiceCore, ServicePart } from '../part';
import { serveRoutes } from '../site/visit';
import { guestCommands } from './guestCommands';
import { linkRule } from './linkRule';
import { ownerCommands, type Invite } from './ownerCommands';
import { forwardToDocument } from './pages/documentAddresses';
import { linkRoutes } from './pages/linkRoutes';
import { passOnRoutes } from './pages/passOnPages';
import { qrRoutes } from './qrCode';
import { Saving } from './saving';
import { ShareGate } from './shareGate';
import { SharePasswords } from './sharePasswords';

/**
 * Share links, and the ways by which they are passed on. An invitation into a shared group is made by
 * `invite`, and its page belongs to a part that stands before this one.
 */
export function startShares(core: ServiceCore, invite?: Invite): ServicePart {
  core.rights.defineLinks(linkRule(core));
  const passwords = new SharePasswords(join(core.dataFolder, 'shares.key'));
  const gate = new ShareGate(core, passwords);
  const saving = new Saving(core);
  const guests = guestCommands(core, gate, saving);
  const pages = serveRoutes(core, { ...linkRoutes(gate, saving), ...passOnRoutes, ...qrRoutes });
  return {
    commands: { ...ownerCommands(passwords, invite), ...guests.commands },
    slowCommands: guests.slowCommands,
    handle: async (request, response, url) =>
      forwardToDocument(core, response, url) || pages.handle!(request, response, url),
  };
}
