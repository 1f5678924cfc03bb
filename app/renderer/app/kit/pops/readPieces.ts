import { piecesOf } from './piecesOf';

/** In milliseconds: the window answers in between. */
const LONGEST_STEP = 12;

/**
 * Hands over stored HTML piece by piece: a short text at once, the rest of a longer one while the window goes on.
 * `end` hears whether that was all of it. Answers how to stop.
 */
export function readPieces(
  html: string,
  take: (piece: string) => void,
  end: (isWhole: boolean) => void,
  longestStep = LONGEST_STEP,
): () => void {
  const pieces = piecesOf(html);
  let next: ReturnType<typeof setTimeout> | undefined;
  const step = () => {
    const began = performance.now();
    do {
      const piece = pieces.next();
      if (piece.done) return end(piece.value);
      take(piece.value);
    } while (performance.now() - began < longestStep);
    next = setTimeout(step);
  };
  step();
  return () => clearTimeout(next);
}
