import { resultCodes, type ExtReqHead } from '@protocol';
import { Refusal } from '../refusal';
import { folderAbove, remembered, type Item, type Need } from '../rights';
import type { Store } from '../store';
import type { DriveFile } from '../store/files';
import type { Folder, FolderSize } from '../store/folders';
import type { Space } from '../store/spaces';
import type { Actor, CommandContext } from './command';

/** `buss_type` of a request that is about a team. */
const TEAM_BUSINESS = 10001;

/** The team that a request says it is about. Whether the caller belongs to it is another question. */
export function teamOfHead({ buss_type, zyvo_team_info }: ExtReqHead): number | undefined {
  return buss_type === TEAM_BUSINESS ? zyvo_team_info?.team_uin : undefined;
}

/** The space that the request's head names: a team's, or else the caller's own drive. */
export function spaceOfHead(context: CommandContext, need: Need): Space {
  const { spaces, teams } = context.store;
  const team = teamOfHead(context.head);
  if (team && !teams.member(team, context.account.uin)) throw new Refusal(resultCodes.notInTeam);
  const space = team ? spaces.byId(team)! : spaces.driveOf(context.account.uin);
  const top = context.store.folders.byId(space.top_folder)!;
  context.rights.check(context.caller, need, top, resultCodes.notAllowed);
  return space;
}

/** Who has been put out of a team hears that, and not that its items are gone. */
export function toldOutsider(
  store: Store,
  uin: number,
  team: number | undefined,
  error: unknown,
): unknown {
  const isGone =
    error instanceof Refusal &&
    (error.code === resultCodes.folderGone || error.code === resultCodes.fileGone);
  const isOut = team !== undefined && !store.teams.member(team, uin);
  return isGone && isOut ? new Refusal(resultCodes.notInTeam) : error;
}

/** For a command that brings no token. A space that wants one asks whether the session has one. */
export function withoutToken<Asker extends Actor>(actor: Asker): Asker {
  return { ...actor, caller: remembered(actor.caller) };
}

export function may({ rights, caller }: Actor, need: Need, item: Item): boolean {
  return rights.allows(caller, need, item);
}

/** The folder behind a key that a client sent, unless it is deleted or the need is not met. */
export function findFolder(actor: Actor, need: Need, key: string | undefined): Folder | undefined {
  const folder = key ? actor.store.folders.byKey(key) : undefined;
  return folder?.recycled === null && may(actor, need, folder) ? folder : undefined;
}

/** As `findFolder`; refuses the command when there is none. */
export function requireFolder(actor: Actor, need: Need, key: string | undefined): Folder {
  const folder = key ? actor.store.folders.byKey(key) : undefined;
  if (folder?.recycled !== null) throw new Refusal(resultCodes.folderGone);
  // The content of a deleted folder follows it step by step, and takes nothing new along.
  if (need === 'add' && actor.store.folders.path(folder)[0].recycled !== null) {
    throw new Refusal(resultCodes.folderGone);
  }
  actor.rights.check(actor.caller, need, folder, resultCodes.folderGone);
  return folder;
}

/** The folders from the top down to this one, without those of which the caller may not know. */
export function knownPath(actor: Actor, folder: Folder): Folder[] {
  return actor.store.folders.path(folder).filter((each) => may(actor, 'read', each));
}

/** What lies below the folder, as far as the caller may know of it. */
export function sizeOf(actor: Actor, folder: Folder): FolderSize {
  return sizer(actor)(folder);
}

/** The same for many folders: where the caller's sight of a space ends is looked up once. */
export function sizer({ store, rights, caller }: Actor): (folder: Folder) => FolderSize {
  const hidden = new Map<number, number[]>();
  return (folder) => {
    const known = hidden.get(folder.space) ?? rights.sightOf(caller, folder).hidden;
    hidden.set(folder.space, known);
    return store.folders.size(folder.id, known);
  };
}

export function findFile(actor: Actor, need: Need, id: string | undefined): DriveFile | undefined {
  const file = id ? actor.store.files.byKey(id) : undefined;
  return file?.recycled === null && may(actor, need, file) ? file : undefined;
}

export function requireFile(actor: Actor, need: Need, id: string | undefined): DriveFile {
  const file = id ? actor.store.files.byKey(id) : undefined;
  if (file?.recycled !== null) throw new Refusal(resultCodes.fileGone);
  actor.rights.check(actor.caller, need, file, resultCodes.fileGone);
  return file;
}

/**
 * Whether the caller may still read a file that they may have been reading for long. One that was
 * deleted since counts as it was before.
 */
export function mayStillRead(actor: Actor, file: DriveFile): boolean {
  const now = actor.store.files.byKey(file.key);
  return may(actor, 'read', now?.recycled === null ? now : file);
}

/**
 * Refuses what has left the folder in which the caller saw it: somebody has put it elsewhere, and who
 * empties the old folder doesn't mean it. Where its parent is hidden they saw it in the one above.
 */
export function requireInPlace(actor: Actor, item: Item, seenIn: string | undefined): void {
  const { folders } = actor.store;
  const above = folderAbove(item);
  if (!seenIn || above === null) return;
  const key = seenIn.toLowerCase();
  const folder = folders.byId(above)!;
  const isThere = folder.key === key || knownPath(actor, folder).at(-1)?.key === key;
  if (!isThere) throw new Refusal(resultCodes.movedAway);
}

/** Refuses what would take more bytes than the target's space has left. */
export function checkSpace({ store, caller }: Actor, target: Folder, bytes: number): void {
  if (bytes <= store.spaces.freeBytes(target.space)) return;
  const { owner, total_space } = store.spaces.byId(target.space)!;
  if (total_space !== null) throw new Refusal(resultCodes.teamSpaceFull);
  throw new Refusal(owner === caller.uin ? resultCodes.noSpaceLeft : resultCodes.ownerSpaceFull);
}
