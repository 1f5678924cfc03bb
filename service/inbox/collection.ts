/*
 * Leads from an inbox's key to its folder and owner, or refuses with the reason why nothing can be
 * added.
 */
import { resultCodes } from '@protocol';
import { findFolder } from '../commands/access';
import type { Actor } from '../commands/command';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import type { Account } from '../store/accounts';
import type { Folder } from '../store/folders';
import type { Inbox } from '../store/inboxes';

/** A folder that takes files now. Visitors add to it in its owner's name. */
export interface Collection {
  inbox: Inbox;
  folder: Folder;
  owner: Account;
  actor: Actor;
}

export function requireCollection(core: ServiceCore, key: string): Collection {
  const { store, rights } = core;
  const inbox = store.inboxes.byKey(key);
  if (!inbox) throw new Refusal(resultCodes.inboxGone);
  const { key: folderKey, space } = store.folders.byId(inbox.folder)!;
  const owner = store.accounts.byUin(store.spaces.byId(space)!.owner)!;
  // Visitors have no rights of their own here, so the owner's are asked, without a session or
  // proofs.
  const actor = { store, rights, caller: { uin: owner.uin, session: '', proof: {} } };
  // Looked at before the inbox's own state: a folder that is gone is told even if the collection
  // was stopped, too.
  const folder = findFolder(actor, 'add', folderKey);
  if (!folder) throw new Refusal(resultCodes.inboxGone);
  if (inbox.is_closed) throw new Refusal(resultCodes.inboxClosed);
  if (isPast(inbox, core.now())) throw new Refusal(resultCodes.inboxEnded);
  return { inbox, folder, owner, actor };
}

/**
 * Deadlines are seconds, `now` is milliseconds, and 0 sets none. A deadline of 60 is past from
 * 60000 on.
 */
function isPast({ deadline }: Inbox, now: number): boolean {
  return deadline > 0 && deadline * 1000 <= now;
}
