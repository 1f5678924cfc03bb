import type { ServiceCore } from '../part';
import { isFile, type Caller, type Item, type Proof, type SpaceRule } from '../rights';
import type { Store } from '../store';
import type { Share } from '../store/shares';
import { linkAllows } from './linkLevels';

/**
 * A link opens its items as long as its maker may read them, and all that everybody finds there who
 * sees them. What more the maker may read, now or later, doesn't matter.
 */
export function linkRule({ store, rights, now }: ServiceCore): SpaceRule {
  const withoutOwn = ({ proof }: Caller, apart: number[]) => {
    const share = store.shares.byKey(proof.shareKey ?? '');
    return apart.filter((id) => !share || !store.shares.holds(share.id, 'folder', id));
  };
  return {
    sightIn: (caller, folder) => ({
      hidden: withoutOwn(caller, store.apartFolders.in(folder.id)),
      raised: [],
    }),
    sightOf: (caller, space) => ({
      hidden: withoutOwn(caller, store.apartFolders.ofSpace(space.id)),
      shown: [],
    }),

    allows({ caller: { proof }, item }) {
      const share = store.shares.byKey(proof.shareKey ?? '');
      if (!share || share.kind === 'invitation' || !isOpenTo(share, proof, now())) return false;
      const shared = sharedAbove(store, share, item);
      const maker = { uin: share.maker, session: '', proof: {} };
      return shared !== undefined && rights.allows(maker, 'read', shared);
    },
  };
}

/** Whether the link lets those go on who came in with this proof. */
export function isOpenTo(share: Share, proof: Proof, now: number): boolean {
  const isUnlocked = !share.sealed_password || proof.passwordVersion === share.password_version;
  const use = proof.takesContent ? 'download' : 'view';
  return isUnlocked && !isExpired(share, now) && linkAllows(share, use);
}

export function isExpired({ expires }: Share, now: number): boolean {
  return expires > 0 && expires * 1000 <= now;
}

/** The link's own item by which it holds this one, if it does. */
export function sharedAbove(
  { folders, shares, apartFolders }: Store,
  share: Share,
  item: Item,
): Item | undefined {
  const place = isFile(item) ? folders.byId(item.folder ?? 0) : item;
  if (item.recycled !== null || !place) return undefined;
  const path = folders.path(place);
  // What lies below a deleted or moved folder learns of that only step by step.
  if (path[0].recycled !== null || path[0].space !== share.space) return undefined;
  if (isFile(item) && shares.holds(share.id, 'file', item.id)) return item;
  const shared = path.findLast(({ id }) => shares.holds(share.id, 'folder', id));
  if (!shared) return undefined;
  const below = path.slice(path.indexOf(shared) + 1).map(({ id }) => id);
  return below.length === 0 || apartFolders.among(below).length === 0 ? shared : undefined;
}
