export interface ThrottleOptions {
  /** Whether a call within the interval runs at its end; otherwise it is dropped. */
  trailing?: boolean;
}

/**
 * The first call runs at once, then at most one per interval. `cancel` drops a waiting one, `flush`
 * runs it now.
 */
export function throttle<Args extends unknown[]>(
  run: (...args: Args) => void,
  interval: number,
  { trailing = true }: ThrottleOptions = {},
): ((...args: Args) => void) & { cancel(): void; flush(): void } {
  let lastRun = Number.NEGATIVE_INFINITY;
  let waiting: ReturnType<typeof setTimeout> | undefined;
  let latest: Args;

  const runNow = () => {
    waiting = undefined;
    lastRun = performance.now();
    run(...latest);
  };
  const throttled = (...args: Args) => {
    latest = args;
    if (waiting !== undefined) return;
    const remaining = lastRun + interval - performance.now();
    if (remaining <= 0) runNow();
    else if (trailing) waiting = setTimeout(runNow, remaining);
  };
  const cancel = () => {
    clearTimeout(waiting);
    waiting = undefined;
  };
  const flush = () => {
    if (waiting === undefined) return;
    clearTimeout(waiting);
    runNow();
  };
  return Object.assign(throttled, { cancel, flush });
}
