import { inLine, lineEnd } from '@shared/requests/choose';

/**
 * Carries out one wish for a link after the other, so that the last one holds. `held` answers what the service has
 * taken. The link's next dialog waits for them (`lineEnd`), as this one may be closed before they end.
 */
export function wishesInOrder<Wish>(shareKey: string, held: () => Wish) {
  let last: { wish: Wish } | undefined;

  function carryOut(wish: Wish, work: (isHeld: boolean) => Promise<void>): Promise<void> {
    const own = (last = { wish });
    return inLine(shareKey, async (isHeld) => {
      try {
        await work(isHeld);
      } finally {
        if (last === own) last = undefined;
      }
    });
  }

  return {
    carryOut,
    /** The last wish while it is under way, and then what has come of it. */
    expected: () => (last ? last.wish : held()),
    /** Resolves once all wishes have ended, those too that come meanwhile. */
    async ended(): Promise<void> {
      do await lineEnd(shareKey);
      while (last);
    },
  };
}
