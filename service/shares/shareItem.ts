import { resultCodes, type ShareItem } from '@protocol';
import type { CommandContext } from '../commands/command';
import { thumbnailAddresses } from '../commands/items';
import type { Share } from '../store/shares';

const NO_END = -1;
const ShareType = { secret: 0, open: 1 };

/** A link's record, without its password. */
export function shareItem(context: CommandContext, share: Share): ShareItem {
  const { shares, folders, notes } = context.store;
  const count = shares.countItems(share.id);
  const [file] = shares.files(share.id, 0, 1);
  const hasNotes = notes.ofShare(share.id).length > 0;
  const address = context.address + sharePath(share);
  const seconds = Math.floor(share.created / 1000);
  return {
    share_key: share.key,
    share_name: share.name,
    raw_url: address,
    short_url: address,
    create_time: seconds,
    share_time: seconds,
    result:
      hasNotes || count.folders + count.files > 0 ? resultCodes.done : resultCodes.sharedItemsGone,
    type: share.sealed_password ? ShareType.secret : ShareType.open,
    remain_time: NO_END,
    dir_count: count.folders,
    file_count: count.files,
    view_cnt: share.visits,
    down_cnt: share.downloads,
    store_cnt: share.saves,
    thumb_url: file && thumbnailAddresses(context, file).thumb_url,
    edit_file_item:
      file && share.kind === 'document'
        ? { file_id: file.key, pdir_key: folders.byId(file.folder!)!.key }
        : undefined,
  };
}

export function sharePath({ key }: Pick<Share, 'key'>, query: Record<string, string> = {}): string {
  const search = String(new URLSearchParams(query));
  return `/s/${key}${search && `?${search}`}`;
}
