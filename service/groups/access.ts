/*
 * Turns what a request says about a group into a stored group or folder, or throws a `Refusal`.
 * The group checks build on each other: key and membership first, then the owner's number, then
 * whether the caller is that owner. `requireFolderIn` stands beside them and ties a folder to one
 * space, so a caller can hand it the space of the group just checked.
 */
import { resultCodes, type ShareDirOwner } from '@protocol';
import { requireFolder } from '../commands/access';
import type { Actor } from '../commands/command';
import { Refusal } from '../refusal';
import type { Need } from '../rights';
import type { Folder } from '../store/folders';
import type { Group } from '../store/groups';

/** The group of that key, when the caller is one of its members. */
export function requireGroupOfKey({ store, caller }: Actor, key: string | undefined): Group {
  const top = store.folders.byKey(key ?? '');
  const group = top && store.groups.ofSpace(top.space);
  // The key of a folder deeper in the group is refused too, with the same code as a caller who is
  // no member.
  if (!group || group.top_folder !== top.id || !store.groups.isMember(group.space, caller.uin)) {
    throw new Refusal(resultCodes.notInGroup);
  }
  return group;
}

/** The same for a request's owner record, which must also name the right owner. */
export function requireGroup(actor: Actor, owner: ShareDirOwner | undefined): Group {
  const group = requireGroupOfKey(actor, owner?.share_root_dir_key);
  if (group.owner !== owner?.share_root_dir_uin) throw new Refusal(resultCodes.notInGroup);
  return group;
}

export function requireOwnGroup(actor: Actor, owner: ShareDirOwner | undefined): Group {
  const group = requireGroup(actor, owner);
  if (group.owner !== actor.caller.uin) throw new Refusal(resultCodes.notAllowed);
  return group;
}

export function requireFolderIn(actor: Actor, space: number, need: Need, key?: string): Folder {
  const folder = requireFolder(actor, need, key);
  // Having the right to a folder is not enough: one that lies in another space is answered as if
  // it were gone.
  if (folder.space !== space) throw new Refusal(resultCodes.folderGone);
  return folder;
}
