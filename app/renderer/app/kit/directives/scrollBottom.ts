import { isNearEnd } from '../list/nearEnd';
import { onScroll } from './onScroll';

/** Calls the function on every scroll that leads near the end. */
export const vScrollBottom = onScroll<() => void>((area, { value }) => {
  if (isNearEnd(area)) value();
});
