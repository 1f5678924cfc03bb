/** Long work. Wherever it yields, the page may draw and answer the user. */
export type Steps<Result = void> = Generator<void, Result, void>;

const STEP_MILLISECONDS = 8;

/**
 * Works a few milliseconds at a time. Short work is done without a pause; after longer work the caller
 * goes on in a turn of its own.
 */
export async function inSteps<Result>(work: Steps<Result>): Promise<Result> {
  for (let isFirst = true; ; isFirst = false) {
    const stepEnd = performance.now() + STEP_MILLISECONDS;
    for (;;) {
      const { done, value } = work.next();
      if (done && !isFirst) await nextTurn();
      if (done) return value;
      if (performance.now() >= stepEnd) break;
    }
    await nextTurn();
  }
}

export function mapInSteps<Item, Result>(
  items: readonly Item[],
  convert: (item: Item) => Result,
): Promise<Result[]> {
  function* work(): Steps<Result[]> {
    const results: Result[] = [];
    for (const item of items) {
      results.push(convert(item));
      yield;
    }
    return results;
  }
  return inSteps(work());
}

/** Lets the page draw and answer the user. */
export function nextTurn(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}
