import { inOrder } from '@shared/base/inOrder';

/** Carries out one wish after the other, so that the last one holds. `held` answers what the service has taken. */
export function wishesInOrder<Wish>(held: () => Wish) {
  const inTurn = inOrder();
  let last: { wish: Wish } | undefined;

  function carryOut(wish: Wish, work: () => Promise<void>): Promise<void> {
    const own = (last = { wish });
    return inTurn(async () => {
      try {
        await work();
      } finally {
        if (last === own) last = undefined;
      }
    });
  }

  return {
    carryOut,
    /** The last wish while it is under way, and then what has come of it. */
    expected: () => (last ? last.wish : held()),
    /** Resolves once all wishes have ended. */
    ended: () => inTurn(async () => {}),
  };
}
