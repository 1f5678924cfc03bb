/*
 * Turns a stored link into the record that clients get. Counts, address, limits, result and the
 * level its maker may give are worked out anew from the store at each call, and nothing is
 * written. The exported helpers build parts of the record and can be called without it.
 */
import { resultCodes, type ShareItem, type ZyvoShareAuthInfo } from '@protocol';
import type { Actor, CommandContext } from '../commands/command';
import { thumbnailAddresses } from '../commands/items';
import type { Share } from '../store/shares';
import { USUAL_LEVEL } from './linkLevels';
import { isUsedUp, whyClosed } from './shareGate';

/**
 * Stands for a link without an end, and so stays apart from 0, which says that the time is over.
 */
const NO_END = -1;
const TOP_LEVEL = 10;
/** Those of a share's folders that are asked whether visitors may add to one. */
const ASKED_FOLDERS = 50;
const ShareType = { secret: 0, open: 1 };

/** A link's record. Its password is given where it may be seen. */
export function shareItem(context: CommandContext, share: Share, password?: string): ShareItem {
  const { shares, folders } = context.store;
  const count = shares.countItems(share.id);
  // One file is enough for the thumbnail and the edit entry. A link of folders alone leaves `file`
  // undefined, and both stay out.
  const [file] = shares.files(share.id, 0, 1);
  const address = context.address + sharePath(share);
  const seconds = Math.floor(share.created / 1000);
  return {
    share_key: share.key,
    share_name: share.name,
    raw_url: address,
    short_url: address,
    create_time: seconds,
    share_time: seconds,
    ...resultOf(context, share),
    type: share.sealed_password ? ShareType.secret : ShareType.open,
    share_pwd: password,
    remain_time: remainingTime(context, share),
    zyvo_share_auth_info: authInfo(context, share, password),
    top_auth_level: topLevel(context, share),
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

export function authInfo(
  context: CommandContext,
  share: Share,
  pass_word?: string,
): ZyvoShareAuthInfo {
  return {
    auth_level: share.auth_level,
    pass_word,
    limit_visit_count: share.visit_limit,
    expired_time: share.expires,
    remain_time: remainingTime(context, share),
  };
}

/** The smallest level that its maker may give the link: uploads need a folder that takes them. */
export function topLevel({ store, rights }: Actor, { id, maker }: Share): number {
  // The rights asked about are those of the link's maker, whoever makes the call. A link without
  // folders falls to the usual level, as `some` is false on an empty list.
  const caller = { uin: maker, session: '', proof: {} };
  const folders = store.shares.folders(id, 0, ASKED_FOLDERS);
  return folders.some((folder) => rights.allows(caller, 'add', folder)) ? TOP_LEVEL : USUAL_LEVEL;
}

export function remainingTime({ now }: CommandContext, { expires }: Share): number {
  // `expires` counts seconds and `now()` milliseconds. With 100 and 98,500 the 1.5 seconds left
  // become 2, so a link that is still open never shows 0.
  return expires > 0 ? Math.max(0, Math.ceil(expires - now() / 1000)) : NO_END;
}

/** Clients word the other results by themselves. */
function resultOf(context: CommandContext, share: Share): Pick<ShareItem, 'result' | 'result_msg'> {
  const closed = whyClosed(context, share);
  if (closed?.code === resultCodes.shareGone) {
    return { result: closed.code, result_msg: closed.message };
  }
  // Used-up visits show only where nothing else has closed the link.
  const usual = isUsedUp(share) ? resultCodes.shareUsedUp : resultCodes.done;
  return { result: closed?.code ?? usual };
}

export function sharePath({ key }: Pick<Share, 'key'>, query: Record<string, string> = {}): string {
  const search = String(new URLSearchParams(query));
  return `/s/${key}${search && `?${search}`}`;
}
