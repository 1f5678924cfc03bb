import type { DirItem, FileItem } from '@protocol';
import type { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';
import { store } from './store';

/** What this window, or a task of the service that it has followed, has done in a space. */
export interface Change {
  space: Space;
  /** They have left their folders; with `into` for another one of the same space. */
  gone?: readonly FileNode[];
  /** They have gone where their names are secret, with all below them. */
  sealed?: true;
  /** It has another name now, or its first one. */
  renamed?: FileNode;
  /** A name has another ending now, which may belong into another library. */
  isOtherKind?: boolean;
  /** Something has come into the folder with this key; the item itself, where it is known. */
  into?: string;
  item?: DirItem | FileItem;
}

interface ItemsView {
  /** It can't take the change into its list by itself. */
  lacks: (change: Change) => boolean;
  /** Drops what isn't in sight, which may name something that was sealed. */
  forget: () => void;
  /** Gives the item its new name in the view's own record of it. */
  rename: (item: FileNode) => void;
}

const views = new Map<string, ItemsView>();

/** Files of all folders: nobody but the service knows which of them lay in a folder that has gone. */
const lacksFiles = ({ gone, into, isOtherKind }: Change) =>
  isOtherKind || into !== undefined || Boolean(gone?.some((node) => node.isDir()));

/** A view that lists items of spaces. Its module has `remove` and `catchUp`. */
export function showsItems(alias: string, own: Partial<ItemsView> = {}): void {
  views.set(alias, { lacks: lacksFiles, forget: () => {}, rename: () => {}, ...own });
}

/**
 * The one way to tell the views of a change; with a space alone, only the recent activity has changed.
 * Hidden views find out by the space's mark what they lack, when they come up.
 */
export function announce(change: Change): void {
  const { space, gone = [], sealed, renamed, into, item } = change;
  const home = store.view(space.home.alias);
  // What only lies in another folder stays in libraries and searches.
  const hasLeft = gone.length > 0 && into === undefined;
  if (hasLeft) for (const alias of views.keys()) store.view(alias).commit('remove', [...gone]);
  else if (gone.length > 0) home.commit('remove', [...gone]);
  if (sealed) for (const { forget } of views.values()) forget();
  if (renamed) for (const { rename } of views.values()) rename(renamed);
  if (into && item) home.dispatch('insertFileNode', { fileInfo: item, destDirKey: into });
  else if (into) home.dispatch('moveToDir', into);
  if (space.showsInRecent) store.commit('control/setRecentNeedUpdate', true);
  if (hasLeft && space.hasRecycleBin) store.commit('control/setRecycleNeedUpdate', true);

  const shown = shownView();
  if (shown && (views.get(shown)!.lacks(change) || belongsFurther(renamed))) followSoon();
}

/** The new name may lead it behind all that is listed so far. */
function belongsFurther(renamed: FileNode | undefined): boolean {
  const folder = renamed?.getParent();
  return folder?.isLoadDone() === false && folder.getKidNodes().at(-1) === renamed;
}

/** An upload of many files tells of each: the shown list follows once they pause, and now and then before. */
const QUIET_TIME = 500;
const LONGEST_WAIT = 5000;
let waiting: ReturnType<typeof setTimeout> | undefined;
let latest: number | undefined;

function followSoon(): void {
  clearTimeout(waiting);
  const now = performance.now();
  latest ??= now + LONGEST_WAIT;
  waiting = setTimeout(follow, Math.min(QUIET_TIME, latest - now));
}

function follow(): void {
  latest = undefined;
  store.view(shownView()).dispatch('catchUp');
}

function shownView(): string | undefined {
  const getters = store.getters as Record<string, unknown>;
  return [...views.keys()].find((alias) => getters[`${alias}/activated`]);
}
