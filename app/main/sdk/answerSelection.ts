import { SERVER } from '@native/api/core';

export interface ListAnswer {
  /** The engine will not answer again from this source. */
  finished: boolean;
  source: number;
  isEmpty: boolean;
}

/** Which answers are wanted: one early one and the final ones, unless told otherwise. */
export interface SelectionOptions {
  /** Off: every answer. */
  greedy?: boolean;
  /** On: every answer, too, but final ones keep their meaning for the caller. */
  every?: boolean;
}

export type Selected = 'final' | 'early' | undefined;

/**
 * Decides which of a listing's answers reach the caller: every final one of the server, and before
 * it at most one early one, the first that isn't empty.
 */
export function answerSelection({ greedy = true, every = false }: SelectionOptions = {}) {
  let hadEarlyAnswer = false;
  return ({ finished, source, isEmpty }: ListAnswer): Selected => {
    if (source === SERVER && finished) return 'final';
    if (!greedy || every) return 'early';
    if (hadEarlyAnswer || isEmpty) return undefined;
    hadEarlyAnswer = true;
    return 'early';
  };
}
