import { piecesOf } from './piecesOf';

/** In milliseconds: the window answers in between. */
const LONGEST_STEP = 12;

interface Reader {
  /** Before the first piece: whether they will be all of it. */
  begin(isWhole: boolean): void;
  /** It may pause between its own steps. */
  take(piece: string): Iterable<void> | void;
  end?(): void;
}

/**
 * Hands over stored HTML piece by piece: a short text at once, the rest of a longer one while the window goes on.
 * Answers how to stop.
 */
export function readPieces(html: string, reader: Reader, longestStep = LONGEST_STEP): () => void {
  const steps = stepsOf(html, reader);
  let next: ReturnType<typeof setTimeout> | undefined;
  const step = () => {
    const began = performance.now();
    do {
      if (steps.next().done) return reader.end?.();
    } while (performance.now() - began < longestStep);
    next = setTimeout(step);
  };
  step();
  return () => clearTimeout(next);
}

function* stepsOf(html: string, reader: Reader): Generator<void> {
  const reading = piecesOf(html);
  const pieces: string[] = [];
  let piece = reading.next();
  for (; !piece.done; piece = reading.next()) {
    pieces.push(piece.value);
    yield;
  }
  reader.begin(piece.value);
  for (const each of pieces) {
    yield* reader.take(each) ?? [];
    yield;
  }
}
