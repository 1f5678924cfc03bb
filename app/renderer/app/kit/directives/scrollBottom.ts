import { onScroll } from './onScroll';

const DISTANCE = 300;

/** Calls the function on every scroll that leaves less than 300 px below the visible part. */
export const vScrollBottom = onScroll<() => void>((area, { value }) => {
  if (area.clientHeight + area.scrollTop > area.scrollHeight - DISTANCE) value();
});
