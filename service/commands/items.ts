import type { DirItem, FileItem } from '@protocol';
import { readDetails, type DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import type { CommandContext } from './command';

/** Keys of the folder in which items lie, and of that folder's parent. */
export interface Place {
  key: string;
  parentKey: string;
}

/** The place of what lies in the folder. */
export function placeIn(context: CommandContext, folder: Folder): Place {
  return { key: folder.key, parentKey: parentKeyOf(context, folder) };
}

export function parentKeyOf(context: CommandContext, folder: Folder): string {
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
  };
}

export function fileItem(context: CommandContext, file: DriveFile, place?: Place): FileItem {
  const { key, parentKey } = place ?? placeOfFile(context, file);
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
    ext_info: { ...readDetails(file), ...thumbnailAddresses(context, file) },
  };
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

function placeOfFolder(context: CommandContext, folder: Folder): Place {
  if (folder.parent === null) return { key: parentKeyOf(context, folder), parentKey: '' };
  return placeIn(context, context.store.folders.byId(folder.parent)!);
}

function placeOfFile(context: CommandContext, file: DriveFile): Place {
  if (file.folder === null) return { key: '', parentKey: '' };
  return placeIn(context, context.store.folders.byId(file.folder)!);
}
