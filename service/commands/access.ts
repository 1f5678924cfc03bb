import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import type { Space } from '../store/spaces';
import type { CommandContext } from './command';

const teamBusiness = 10001;

/** The space that the request's head names: a team's, or else the caller's own drive. */
export function spaceOfHead(context: CommandContext): Space {
  const { buss_type: business, zyvo_team_info: team } = context.head;
  if (business === teamBusiness && team?.team_uin) throw new Refusal(resultCodes.notInTeam);
  return context.store.spaces.driveOf(context.account.uin);
}

/**
 * The folder behind a key that a client sent. A folder that is not the caller's own is as unknown
 * as one that never was.
 */
export function findFolder(context: CommandContext, key: string | undefined): Folder | undefined {
  const folder = key ? context.store.folders.byKey(key) : undefined;
  return folder && folder.recycled === null && owns(context, folder.space) ? folder : undefined;
}

/** As `findFolder`; refuses the command when there is none. */
export function requireFolder(context: CommandContext, key: string | undefined): Folder {
  const folder = findFolder(context, key);
  if (!folder) throw new Refusal(resultCodes.folderGone);
  return folder;
}

export function findFile(context: CommandContext, id: string | undefined): DriveFile | undefined {
  const file = id ? context.store.files.byKey(id) : undefined;
  return file && file.recycled === null && owns(context, file.space) ? file : undefined;
}

export function requireFile(context: CommandContext, id: string | undefined): DriveFile {
  const file = findFile(context, id);
  if (!file) throw new Refusal(resultCodes.fileGone);
  return file;
}

/** Refuses what would take more bytes than the account has left. */
export function checkSpace(context: CommandContext, bytes: number): void {
  const { uin, total_space: total } = context.account;
  const { spaces, uploads } = context.store;
  if (spaces.usedBy(uin) + uploads.announcedBy(uin) + bytes > total)
    throw new Refusal(resultCodes.noSpaceLeft);
}

export function owns(context: CommandContext, space: number): boolean {
  return context.store.spaces.byId(space)?.owner === context.account.uin;
}
