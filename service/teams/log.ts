import type { Deed } from '../rights';
import type { Store } from '../store';
import type { Space } from '../store/spaces';

/** Told of all that members do to the items of a team, within the commit that does it. */
export function recordDeed(_store: Store, _uin: number, _deed: Deed, _space: Space): void {}
