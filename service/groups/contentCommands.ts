/*
 * Answers what members do with the content of a group, mostly by checking the group and then
 * running the drive's command for the same deed. The listing is a slow command of its own, since
 * it may write the mark of what was seen and may read in parts. The rest is built by
 * `contentCommands` around the commands handed to it. What a caller may do to a single item is not
 * decided here.
 */
import {
  resultCodes,
  type DirItem,
  type DirListing,
  type FileItem,
  type ShareDirOwner,
} from '@protocol';
import type { CommandContext, Commands, SlowCommands } from '../commands/command';
import { copyItems } from '../commands/copyItems';
import { fileCommands } from '../commands/files';
import { folderCommands, MERGE_INTO_EXISTING } from '../commands/folders';
import { withUploader } from '../commands/items';
import { listPage, readListings } from '../commands/listing';
import { PART_LENGTH } from '../commands/longAnswer';
import { Refusal } from '../refusal';
import { requireFolderIn, requireGroup } from './access';
import { withCreator } from './records';

const FOLDER = 1;

export const contentListing: SlowCommands = {
  async ShareDirAllList(context, { owner, disk_dir_batch_list_msg_req: request }) {
    const { store, account } = context;
    const { space, top_folder } = requireGroup(context, owner);
    // One folder is listed per request: later entries are ignored, and a missing list asks for a
    // folder without a key.
    const wanted = request?.dir_list?.[0] ?? {};
    const folder = requireFolderIn(context, space, 'read', wanted.dir_key);
    // Listing a folder further down leaves the caller's news unread; it takes a look at the top
    // folder to clear it.
    if (folder.id === top_folder)
      await store.commits.run(() => store.groups.markSeen(space, account.uin));
    // Nothing comes between the mark and what is read.
    const server_version = store.changes.markOf(space);
    // Takes the context as an argument because `readListings` calls it as well. The file is looked
    // up by key without a check, so an item must still be stored when its part is completed.
    const complete = (reader: CommandContext, part: DirListing): DirListing => {
      const files = (part.file_list ?? []).map((item) =>
        withUploader(reader, reader.store.files.byKey(item.file_id!)!, item),
      );
      return {
        ...part,
        dir_list: part.dir_list?.map((item) => withCreator(reader.store, item)),
        file_list: wanted.get_abstract_url ? files : files.map(withoutThumbnail),
      };
    };
    // Exactly `PART_LENGTH` items still go the short way, and so does a request without a count.
    const isLong = (wanted.count ?? 0) > PART_LENGTH;
    const listing = isLong
      ? (await readListings(context, [wanted], complete))[0]!
      : complete(context, listPage(context, wanted));
    // A listing reports failure in its own `retcode`; here that becomes a refusal of the whole
    // command.
    if (listing.retcode) throw new Refusal(resultCodes.folderGone);
    return { disk_dir_batch_list_msg_rsp: { dir_list: [listing] }, server_version };
  },
};

/** What members do in a group: the drive's own commands, once the request has named the group. */
export function contentCommands(roads: Commands): Commands {
  return {
    ShareDirSubDirCreate(context, { owner, pdir_key, dir_name, file_exist_option }) {
      requireFolderIn(context, requireGroup(context, owner).space, 'add', pdir_key);
      // Without an option, making `days` twice answers the same folder. Option 1 refuses the
      // second time.
      const option = file_exist_option ?? MERGE_INTO_EXISTING;
      const request = { pdir_key, dir_name, file_exist_option: option };
      return withCreator(context.store, folderCommands.DiskDirCreate!(context, request) as DirItem);
    },

    ShareDirFileUpload(context, request) {
      // Ties the target to the named group, so that a request can't name one group and upload into
      // another space.
      requireFolderIn(context, requireGroup(context, request.owner).space, 'add', request.pdir_key);
      return roads.DiskFileUpload!(context, request);
    },

    ShareDirFileModify(context, { owner, modify_type, dir_key, file_id, dst_filename: name }) {
      requireGroup(context, owner);
      return modify_type === FOLDER
        ? folderCommands.DiskDirAttrModify!(context, { dir_key, dst_dir_name: name })
        : fileCommands.DiskFileRename(context, { file_id, filename: name });
    },

    ShareDirDirFileCopyFromZyvo(context, request) {
      const { space } = requireGroup(context, request.owner);
      // Both copy commands run `copyItems`; they differ in the space that the target must lie in
      // and in the deed, `copied` into the group here and `saved` into the caller's drive below.
      const target = requireFolderIn(context, space, 'add', request.dst_pdir_key);
      return copyItems(context, request, target.key, 'copied');
    },

    ShareDirDirFileCopyToZyvo(context, request) {
      requireGroup(context, request.owner);
      const target = requireFolderIn(context, context.drive, 'add', request.dst_pdir_key);
      return copyItems(context, request, target.key, 'saved');
    },

    ShareDirDirFileBatchDelete: forMembers(fileCommands.DiskDirFileBatchDelete),
    ShareDirFileBatchDownload: forMembers(roads.DiskFileBatchDownload!),
    ShareDirPkgDownload: forMembers(roads.DiskFilePackageDownload!),
    ShareDirFileAbs: forMembers(roads.DiskFileDocDownloadAbs!),
  };
}

/**
 * Puts the membership check before a drive command. The request is passed on whole, with its
 * `owner` still in it.
 */
function forMembers<Request, Answer>(run: (context: CommandContext, request: Request) => Answer) {
  return (context: CommandContext, request: Request & { owner?: ShareDirOwner }): Answer => {
    requireGroup(context, request.owner);
    return run(context, request);
  };
}

function withoutThumbnail(item: FileItem): FileItem {
  // The undefined values must come after the spread, or the old addresses would win. The item
  // passed in stays unchanged.
  return { ...item, ext_info: { ...item.ext_info, thumb_url: undefined, https_url: undefined } };
}
