/*
 * Offers the drive's own commands under team names, each behind a check that the caller belongs to
 * the team in the request's head. Most are wrapped by `forMembers`; the listing makes the same
 * check itself, as it also has to wait for its answer.
 */
import type { CommandContext, Commands, SlowCommands } from '../commands/command';
import { requireFolder } from '../commands/access';
import { copyItems } from '../commands/copyItems';
import { fileCommands } from '../commands/files';
import { folderCommands } from '../commands/folders';
import { readListings } from '../commands/listing';
import { requireTeam } from './access';

/** What members do with the items of a team: the drive's own commands. */
export function contentCommands(roads: Commands): Commands {
  // `roads` must hold the three download commands: the `!` only quiets the type checker.
  return {
    ZyvoTeamDirCreate: forMembers(folderCommands.DiskDirCreate!),
    ZyvoTeamDirAttrModify: forMembers(folderCommands.DiskDirAttrModify!),
    ZyvoTeamFileRename: forMembers(fileCommands.DiskFileRename),
    ZyvoTeamDirFileBatchDeleteEx: forMembers(fileCommands.DiskDirFileBatchDelete),
    ZyvoTeamFileBatchDownload: forMembers(roads.DiskFileBatchDownload!),
    ZyvoTeamFilePackageDownload: forMembers(roads.DiskFilePackageDownload!),
    ZyvoTeamFileDocDownloadAbs: forMembers(roads.DiskFileDocDownloadAbs!),
    ZyvoTeamDirFileCopyFromZyvo: forMembers((context, request) =>
      copyItems(context, request, request.dst_pdir_key, 'copied'),
    ),
  };
}

export const teamListingCommands: SlowCommands = {
  async ZyvoTeamDirList(context, { dir_key, get_type }) {
    // Comes first, so that a stranger is refused before the folder is looked up.
    requireTeam(context);
    requireFolder(context, 'read', dir_key);
    const [{ dir_list, file_list }] = await readListings(context, [{ dir_key, get_type }]);
    return { dir_list, file_list, finish_flag: true };
  },
};

/**
 * Checks at each call, not once when wrapped, and a refusal keeps `run` from starting.
 */
function forMembers<Request, Answer>(run: (context: CommandContext, request: Request) => Answer) {
  return (context: CommandContext, request: Request): Answer => {
    requireTeam(context);
    return run(context, request);
  };
}
