import type { ServiceCore } from '../part';
import { isFile, type Caller, type Item, type Proof, type SpaceRule } from '../rights';
import type { Store } from '../store';
import type { Share } from '../store/shares';
import { linkAllows } from './linkLevels';

/** A link opens its items and what lies below them, as long as its maker may read them too. */
export function linkRule({ store, rights, now }: ServiceCore): SpaceRule {
  const makerOf = ({ proof }: Caller): Caller => {
    const uin = store.shares.byKey(proof.shareKey!)!.maker;
    return { uin, session: '', proof: {} };
  };
  return {
    sightIn: (caller, folder) => rights.sightIn(makerOf(caller), folder),
    sightOf: (caller, space) => rights.sightOf(makerOf(caller), { space: space.id }),

    allows({ caller: { proof }, item }) {
      const share = store.shares.byKey(proof.shareKey ?? '');
      if (!share || share.kind === 'invitation') return false;
      const maker = { uin: share.maker, session: '', proof: {} };
      return (
        isOpenTo(share, proof, now()) &&
        liesIn(store, share, item) &&
        rights.allows(maker, 'read', item)
      );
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

export function liesIn({ folders, shares }: Store, share: Share, item: Item): boolean {
  const place = isFile(item) ? folders.byId(item.folder ?? 0) : item;
  if (item.recycled !== null || !place) return false;
  const path = folders.path(place);
  // What lies below a deleted or moved folder learns of that only step by step.
  if (path[0].recycled !== null || path[0].space !== share.space) return false;
  if (isFile(item) && shares.holds(share.id, 'file', item.id)) return true;
  return path.some(({ id }) => shares.holds(share.id, 'folder', id));
}
