import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import { ActivityAction } from '../store/activity';
import type { Folder } from '../store/folders';
import { checkName, freeFolderName, freeName } from '../store/names';
import { checkSpace, findFile, findFolder, requireFile, requireFolder } from './access';
import { changeItems } from './changes';
import type { CommandContext, Commands } from './command';
import { checkDepth } from './folders';
import { fileItem } from './items';
import { recycleBinLifetime } from './limits';

export const fileCommands: Commands = {
  DiskFileBatchQuery(context, request) {
    const files = (request.file_list ?? []).flatMap(
      ({ file_id }) => findFile(context, file_id) ?? [],
    );
    return { file_list: files.map((file) => fileItem(context, file)) };
  },

  DiskFileRename(context, request) {
    const file = requireFile(context, request.file_id);
    const name = request.filename ?? '';
    checkName(name);
    const taken = context.store.files.inFolder(file.folder!, name);
    if (taken && taken.id !== file.id) throw new Refusal(resultCodes.fileNameTaken);
    if (name === file.name) return {};
    context.store.files.rename(file, name);
    context.store.activity.add(context.account.uin, ActivityAction.renamed, { file: file.id });
    return {};
  },

  DiskDirFileBatchMove(context, request) {
    const target = requireFolder(context, request.dst_pdir_key);
    const { folders, files } = context.store;
    return changeItems(
      context,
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
    const target = requireFolder(context, request.dst_pdir_key);
    const { folders, files } = context.store;
    const { uin } = context.account;
    const sourceFolders = (request.dir_list ?? []).flatMap(
      (item) => findFolder(context, item.dir_key) ?? [],
    );
    const sourceFiles = (request.file_list ?? []).flatMap(
      (item) => findFile(context, item.file_id) ?? [],
    );
    const bytes =
      sourceFolders.reduce((sum, folder) => sum + folders.size(folder.id).bytes, 0) +
      sourceFiles.reduce((sum, file) => sum + file.size, 0);
    checkSpace(context, bytes);
    return changeItems(
      context,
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
      request,
      (folder) => {
        if (folder.parent === null) throw new Refusal(resultCodes.topFolder);
        recycleBin.putFolder(folder, recycleBinLifetime);
      },
      (file) => recycleBin.putFile(file, recycleBinLifetime),
    );
  },
};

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
