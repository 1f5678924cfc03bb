import { showOrTell, type Place } from '@core/place';
import { inOrder } from '@shared/base/inOrder';

/** Links that are being made, by what they share: a second click on the same makes no second one. */
const underWay = new Map<string, Promise<void>>();
const inTurn = inOrder();

/** Makes a link over the items with these keys, unless that is under way already. */
export function shareOnce(keys: readonly string[], share: () => Promise<void>): Promise<void> {
  const name = keys.join(' ');
  const earlier = underWay.get(name);
  if (earlier) return earlier;
  const sharing = share().finally(() => underWay.delete(name));
  underWay.set(name, sharing);
  return sharing;
}

/** One dialog after the other, and none over what a user who has moved on does now: `list` has the link. */
export function showLink(
  place: Place,
  list: string,
  open: (mayCome: () => boolean) => Promise<void>,
): Promise<void> {
  return inTurn(() => open(showOrTell(place, `链接已创建，可在“${list}”中查看`)));
}
