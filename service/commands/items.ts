import type { DirItem, FileItem, ItemExtInfo, ZyvoTeamDirInfo } from '@protocol';
import { isFile, type Item } from '../rights';
import { readDetails, type DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import { TEAM_SPACE } from '../store/teams';
import { knownPath } from './access';
import type { Actor, CommandContext } from './command';

/** Keys of the folder in which items lie, and of that folder's parent. */
export interface Place {
  key: string;
  parentKey: string;
  /** Of a folder that collects files. */
  inboxKey?: string;
}

/** The place of what lies in the folder. */
export function placeIn(context: CommandContext, folder: Folder): Place {
  const inboxKey = context.store.inboxes.ofFolder(folder.id)?.key;
  return { key: folder.key, parentKey: parentKeyOf(context, folder), inboxKey };
}

function parentKeyOf(context: CommandContext, folder: Folder): string {
  if (folder.parent !== null) return context.store.folders.byId(folder.parent)!.key;
  return context.store.spaces.byId(folder.space)!.root_key;
}

/** The folder's record, with its place when the caller does not know it yet. */
export function dirItem(context: CommandContext, folder: Folder, place?: Place): DirItem {
  const { key, parentKey } = place ?? placeOfFolder(context, folder);
  return {
    dir_key: folder.key,
    pdir_key: key,
    ppdir_key: parentKey,
    dir_name: folder.name,
    dir_ctime: folder.created,
    dir_mtime: folder.modified,
    dir_attr: 0,
    ...collecting(context, folder),
    zyvo_team_dir_info: levelRecord(context, folder, place),
  };
}

export function fileItem(context: CommandContext, file: DriveFile, place?: Place): FileItem {
  const { key, parentKey, inboxKey } = place ?? placeOfFile(context, file);
  return {
    file_id: file.key,
    pdir_key: key,
    ppdir_key: parentKey,
    filename: file.name,
    file_size: file.size,
    file_cursize: file.size,
    file_sha: file.sha,
    file_md5: file.md5 || undefined,
    file_ctime: file.created,
    file_mtime: file.modified,
    file_version: file.version,
    ext_info: {
      ...readDetails(file),
      upload_time: file.replaced ?? undefined,
      ...thumbnailAddresses(context, file),
      ...(inboxKey && collected(context, file, inboxKey)),
    },
    zyvo_team_dir_info: place ? undefined : levelRecord(context, file),
  };
}

/** The record with whose the file is and who has brought its present content; one's own drive needs neither. */
export function withUploader(
  { store, drive }: CommandContext,
  file: DriveFile,
  item: FileItem,
): FileItem {
  if (file.space === drive) return item;
  const { space, creator, uploader } = file;
  const name =
    store.teams.member(space, uploader)?.name ?? store.accounts.byUin(uploader)?.nickname;
  const named = { owner_uin: creator, upload_uin: uploader, upload_nickname: name };
  return { ...item, ext_info: { ...item.ext_info, ...named } };
}

/** The folder's names from the top down, as far as the caller may know them. */
export function pathText(actor: Actor, folder: number | null): string | undefined {
  const found = folder === null ? undefined : actor.store.folders.byId(folder);
  return (
    found &&
    knownPath(actor, found)
      .map(({ name }) => name)
      .join('/')
  );
}

/** Records of files from many folders; each folder is looked up once. */
export function fileItems(context: CommandContext, files: DriveFile[]): FileItem[] {
  const places = new Map<number | null, Place>();
  return files.map((file) => {
    const place = places.get(file.folder) ?? placeOfFile(context, file);
    places.set(file.folder, place);
    return fileItem(context, file, place);
  });
}

/** Addresses that hold as long as the caller's right to the file. */
export function thumbnailAddresses(
  context: CommandContext,
  file: DriveFile,
): { thumb_url?: string; https_url?: string } {
  if (!file.thumb_key) return {};
  const key =
    file.space === context.drive
      ? file.thumb_key
      : context.keys.create(context.caller, file, Number.MAX_SAFE_INTEGER, true);
  const address = `${context.address}/thumb/${key}`;
  return { thumb_url: address, https_url: address };
}

/** The caller's level on an item of a team. In a list of its place it is left out where it is the same there. */
function levelRecord(
  { store, drive, caller }: CommandContext,
  item: Item,
  place?: Place,
): ZyvoTeamDirInfo | undefined {
  if (item.space === drive || store.spaces.byId(item.space)!.kind !== TEAM_SPACE) return undefined;
  if (isFile(item)) return { auth_level: store.teamLevels.of(caller.uin, item) };
  if (place && !store.teamLevels.differsFromAbove(item)) return undefined;
  return {
    auth_level: store.teamLevels.of(caller.uin, item),
    member_num: store.teamLevels.countMembers(item),
  };
}

/** Only its owner learns the key by which a folder collects. */
function collecting({ store, drive }: CommandContext, folder: Folder): Pick<DirItem, 'ext_info'> {
  const inbox = folder.space === drive ? store.inboxes.ofFolder(folder.id) : undefined;
  if (!inbox) return {};
  const isClosed = inbox.is_closed === 1;
  return { ext_info: { inbox_key: inbox.key, dir_bit_flag: 1, is_user_close_inbox: isClosed } };
}

function collected(context: CommandContext, file: DriveFile, inboxKey: string): ItemExtInfo {
  if (file.space !== context.drive) return {};
  const sender = context.store.inboxes.senderOf(file.id);
  if (sender !== undefined) return { inbox_key: inboxKey, upload_nickname: sender };
  const { uin, nickname } = context.account;
  return { inbox_key: inboxKey, upload_uin: uin, upload_nickname: nickname };
}

function placeOfFolder(context: CommandContext, folder: Folder): Place {
  if (folder.parent === null) return { key: parentKeyOf(context, folder), parentKey: '' };
  return placeIn(context, context.store.folders.byId(folder.parent)!);
}

function placeOfFile(context: CommandContext, file: DriveFile): Place {
  if (file.folder === null) return { key: '', parentKey: '' };
  return placeIn(context, context.store.folders.byId(file.folder)!);
}
