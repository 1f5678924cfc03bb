import type { DiskRecycleListMsgReq, DiskRecycleListMsgRsp } from '@protocol';
import type { Steps } from '../store/commits';
import { spaceOfHead } from './access';
import type { CommandContext, SlowCommands } from './command';
import { mapInSteps } from './inSteps';
import { thumbnailAddresses } from './items';
import { readInTurns } from './longAnswer';

const BY_TIME = 1;
const EVERYTHING = 1_000_000_000;

export const recycleBinListingCommands: SlowCommands = {
  async DiskRecycleList(context, request) {
    const { commits, recycleBin } = context.store;
    const space = spaceOfHead(context, 'change').id;
    await commits.inSlices(recycleBin.clearEnded(space));
    return readInTurns(context, (reader) => listEntries(reader, space, request));
  },
};

function* listEntries(
  context: CommandContext,
  space: number,
  request: DiskRecycleListMsgReq,
): Steps<DiskRecycleListMsgRsp> {
  const { recycleBin } = context.store;
  const order = request.sort_field === BY_TIME ? 'time' : 'name';
  const reverse = request.reverse_order ?? false;
  const start = request.start ?? 0;
  const count = request.count || EVERYTHING;
  const folderCount = recycleBin.countFolders(space);

  const folders = yield* mapInSteps(
    recycleBin.listFolders(space, order, reverse, start, count),
    (entry) => ({
      dir_key: entry.key,
      dir_name: entry.name,
      dir_dtime: entry.deleted,
      dir_ttl: entry.expires,
      space: entry.size,
    }),
  );
  const firstFile = Math.max(0, start - folderCount);
  const wantedFiles = count - folders.length;
  // One more than wanted tells whether anything follows.
  const files = yield* mapInSteps(
    recycleBin.listFiles(space, order, reverse, firstFile, wantedFiles + 1),
    (entry) => {
      const picture = entry.thumb_key && context.store.files.byKey(entry.key);
      const { thumb_url, https_url } = picture ? thumbnailAddresses(context, picture) : {};
      return {
        file_id: entry.key,
        filename: entry.name,
        file_size: entry.size,
        file_dtime: entry.deleted,
        file_ttl: entry.expires,
        abstract_url: thumb_url,
        https_url,
      };
    },
  );
  return {
    dir_list: folders,
    file_list: files.slice(0, wantedFiles),
    finish_flag: start + folders.length >= folderCount && files.length <= wantedFiles,
  };
}
