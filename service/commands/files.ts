import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import type { Folder } from '../store/folders';
import { checkName, freeFolderName, freeName } from '../store/names';
import { checkSpace, findFile, findFolder, requireFile, requireFolder } from './access';
import { changeItems, type ItemBatch } from './changes';
import type { CommandContext, Commands } from './command';
import { checkDepth } from './folders';
import { fileItem } from './items';
import { mostCopiedItems } from './limits';
import { checkRoom } from './room';

export const fileCommands: Commands = {
  DiskFileBatchQuery(context, request) {
    const files = (request.file_list ?? []).flatMap(
      ({ file_id }) => findFile(context, 'read', file_id) ?? [],
    );
    return { file_list: files.map((file) => fileItem(context, file)) };
  },

  DiskFileRename(context, request) {
    const file = requireFile(context, 'change', request.file_id);
    const name = request.filename ?? '';
    checkName(name);
    const taken = context.store.files.inFolder(file.folder!, name);
    if (taken && taken.id !== file.id) throw new Refusal(resultCodes.fileNameTaken);
    if (name === file.name) return {};
    context.store.files.rename(file, name);
    context.rights.record(context.caller, { action: 'renamed', item: file });
    return {};
  },

  DiskDirFileBatchMove(context, request) {
    const target = requireFolder(context, 'add', request.dst_pdir_key);
    const { folders, files } = context.store;
    const moved = (request.dir_list?.length ?? 0) + (request.file_list?.length ?? 0);
    checkRoom(context.store, target, moved, 0);
    return changeItems(
      context,
      'change',
      request,
      (folder) => {
        checkTarget(context, folder, target);
        if (folder.space !== target.space) throw new Refusal(resultCodes.otherSpace);
        if (folder.parent === target.id) return;
        checkDepth(context, target, folders.height(folder.id));
        folders.place(folder.id, target.id, freeFolderNameIn(context, target, folder.name));
      },
      (file) => {
        if (file.space !== target.space) throw new Refusal(resultCodes.otherSpace);
        if (file.folder === target.id) return;
        files.place(file.id, target.id, freeFileNameIn(context, target, file.name));
      },
    );
  },

  DiskDirFileBatchCopy(context, request) {
    const target = requireFolder(context, 'add', request.dst_pdir_key);
    const { folders, files } = context.store;
    const { uin } = context.account;
    checkCopyFits(context, request, target);
    return changeItems(
      context,
      'read',
      request,
      (folder) => {
        checkTarget(context, folder, target);
        checkDepth(context, target, folders.height(folder.id));
        folders.copy(folder, target, freeFolderNameIn(context, target, folder.name), uin);
      },
      (file) => {
        files.copy(file, target, freeFileNameIn(context, target, file.name), uin);
      },
    );
  },

  DiskDirFileBatchDelete(context, request) {
    const { recycleBin } = context.store;
    return changeItems(
      context,
      'change',
      request,
      (folder) => {
        if (folder.parent === null) throw new Refusal(resultCodes.topFolder);
        recycleBin.putFolder(folder, context.rights.keepsDeletedFor(folder));
      },
      (file) => recycleBin.putFile(file, context.rights.keepsDeletedFor(file)),
    );
  },
};

function checkCopyFits(context: CommandContext, batch: ItemBatch, target: Folder): void {
  const folderKeys = new Set(batch.dir_list?.map((item) => item.dir_key));
  const fileKeys = new Set(batch.file_list?.map((item) => item.file_id));
  const folders = [...folderKeys].flatMap((key) => findFolder(context, 'read', key) ?? []);
  const files = [...fileKeys].flatMap((key) => findFile(context, 'read', key) ?? []);
  const direct = folders.length + files.length;
  let made = direct;
  let bytes = files.reduce((sum, file) => sum + file.size, 0);
  for (const folder of folders) {
    const below = context.store.folders.size(folder.id);
    made += below.folders + below.files;
    bytes += below.bytes;
    if (made > mostCopiedItems) throw new Refusal(resultCodes.tooManyItems);
  }
  checkRoom(context.store, target, direct, made);
  checkSpace(context, target, bytes);
}

function checkTarget(context: CommandContext, folder: Folder, target: Folder): void {
  if (folder.parent === null) throw new Refusal(resultCodes.topFolder);
  const path = context.store.folders.path(target);
  if (path.some(({ id }) => id === folder.id)) throw new Refusal(resultCodes.folderIntoItself);
}

function freeFolderNameIn(context: CommandContext, parent: Folder, name: string): string {
  return freeFolderName(name, (wanted) =>
    Boolean(context.store.folders.inFolder(parent.id, wanted)),
  );
}

function freeFileNameIn(context: CommandContext, parent: Folder, name: string): string {
  return freeName(name, (wanted) => Boolean(context.store.files.inFolder(parent.id, wanted)));
}
