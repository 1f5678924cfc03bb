import type { FileNode } from '@shared/model/fileNode';
import { NoteNode, NoteType } from '@shared/model/noteNode';
import { ShareLinkNode } from '@shared/model/shareLinkNode';
import { showWhile, tellFailure, type MenuEntry } from '@shared/ui';
import { here } from '@core/place';
import { store } from '@core/store';
import { openLocally } from '@operations/localEdit/editLocally';
import { sendOperation } from '../recipe';
import type { FeedKid, FeedNode } from './feedNode';

/** Carries out an entry of a menu. An operation on a group is for all items that its row counts, held or not. */
export async function dispatchAction(
  { method, payload }: Pick<MenuEntry, 'method' | 'payload'>,
  feeds: FeedNode[],
): Promise<void> {
  if (!method) return;
  const options = { ...here(), payload };
  if (method === 'hideFeed') return store.dispatch('recent/hideFeed', feeds);
  if (method === 'copyShare') return store.dispatch('recent/copyShare', feeds);
  let kids: FeedKid[][];
  try {
    kids = await showWhile(Promise.all(feeds.map(countedItems)), '正在列出全部项目');
  } catch (error) {
    return tellFailure(error);
  }
  // An item that was uploaded and viewed stands in two activities.
  const items = new Map(kids.flat().map((kid) => [kid.getId(), kid]));
  sendOperation(method, [...items.values()], options);
}

/** What has joined the activity since it was listed is nothing that the user chose. */
async function countedItems(feed: FeedNode): Promise<FeedKid[]> {
  if (!feed.isGroup()) return feed.getKidNodes();
  const listed = await store.dispatch('recent/loadAllFeedDetail', feed.asListed());
  return feed.hold(listed.getKidNodes());
}

export function openFeed(feed: FeedNode): void {
  const item = feed.getKidNodes()[0]!;
  if (item instanceof ShareLinkNode) return store.commit('control/goLink', item.getRawUrl());
  if (item instanceof NoteNode) {
    const article = item.getNoteType() === NoteType.article && item.getArticleUrl();
    if (article) return store.commit('control/goLink', article);
  } else if (!feed.isGroup()) return openItem(item);
  store.commit('recent/setCurPopFeed', feed);
}

export function openItem(node: FileNode): void {
  if (node.isDir()) sendOperation('location', [node]);
  else if (node.isNativeEditType()) openLocally(node, here());
  else sendOperation('preview', [node]);
}
