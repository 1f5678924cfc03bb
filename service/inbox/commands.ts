/*
 * Lets owners open a folder for collecting, ask for its link, and stop it or set its deadline.
 * Adding and asking start from the folder's key, the policy from the inbox's. Whichever way, the
 * folder has to lie in the caller's own drive.
 */
import { latestTime, resultCodes, type InboxInfo } from '@protocol';
import { requireFolder } from '../commands/access';
import type { CommandContext, Commands } from '../commands/command';
import { Refusal } from '../refusal';
import type { Folder } from '../store/folders';
import type { Inbox } from '../store/inboxes';

export const inboxCommands: Commands = {
  ZyvoInboxAdd(context, { dir_item }) {
    const { inboxes } = context.store;
    const folder = requireOwnFolder(context, dir_item?.dir_key);
    // A folder that has an inbox keeps it, and so its link.
    const known = inboxes.ofFolder(folder.id) ?? inboxes.add(folder.id);
    // Its link is looked at by this, too: past its deadline it stays so until there is another.
    const inbox = { ...known, is_closed: 0 };
    inboxes.update(inbox);
    return inboxInfo(context, inbox);
  },

  ZyvoInboxInfoGet(context, { dir_item }) {
    const inbox = context.store.inboxes.ofFolder(requireOwnFolder(context, dir_item?.dir_key).id);
    if (!inbox) throw new Refusal(resultCodes.inboxGone);
    return { inbox_info: inboxInfo(context, inbox) };
  },

  ZyvoInboxAccessPolicySet(context, { inbox_key = '', is_close_inbox, expired_time }) {
    const { store, drive } = context;
    const inbox = store.inboxes.byKey(inbox_key);
    const folder = store.folders.byId(inbox?.folder ?? 0);
    // Somebody else's inbox is answered like one that doesn't exist.
    if (!inbox || folder?.space !== drive) throw new Refusal(resultCodes.inboxGone);
    // Called for its refusal. It stands before the next check, so that a deleted folder is told
    // rather than a stopped collection.
    requireFolder(context, 'read', folder.key);
    // A stopped inbox takes a new deadline if the same request also says whether it is closed.
    if (inbox.is_closed && is_close_inbox === undefined) throw new Refusal(resultCodes.inboxClosed);
    // 0 is a value here and takes the deadline away; leaving the field out keeps the old one.
    const deadline = expired_time ?? inbox.deadline;
    if (deadline * 1000 > latestTime) throw new Refusal(resultCodes.badRequest);
    store.inboxes.update({
      ...inbox,
      deadline,
      is_closed: Number(is_close_inbox ?? inbox.is_closed),
    });
    return {};
  },
};

function requireOwnFolder(context: CommandContext, key: string | undefined): Folder {
  const folder = requireFolder(context, 'add', key);
  if (folder.space !== context.drive) throw new Refusal(resultCodes.notAllowed);
  return folder;
}

function inboxInfo({ address }: CommandContext, inbox: Inbox): InboxInfo {
  return {
    inbox_key: inbox.key,
    raw_url: `${address}/inbox/${inbox.key}`,
    is_close_inbox: inbox.is_closed === 1,
    expired_time: inbox.deadline,
  };
}
