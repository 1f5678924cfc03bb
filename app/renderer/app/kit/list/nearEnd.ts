const END_DISTANCE = 300;

/** Less than 300 px are left below the visible part: the next page is wanted. */
export function isNearEnd({ scrollHeight, scrollTop, clientHeight }: Element): boolean {
  return scrollHeight - scrollTop - clientHeight < END_DISTANCE;
}
