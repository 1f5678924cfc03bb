import { encodeAnswerInParts, type CommandName } from '@protocol';
import type { Steps } from '../store/commits';
import { takeSlice, WaitingWorks } from '../store/waitingWorks';
import type { Actor } from './command';

/** Entries that are read in one go; other requests have their turn before the next ones. */
export const PART_LENGTH = 1000;

/** A long reading. All its steps see the drive at one moment, whatever changes in the meantime. */
export async function readInTurns<Reader extends Actor, Result>(
  actor: Reader,
  read: (reader: Reader) => Steps<Result>,
): Promise<Result> {
  const store = actor.store.snapshot();
  try {
    return await inTurns(read({ ...actor, store }));
  } finally {
    store.close();
  }
}

/** The bytes of an answer; its long lists are encoded part by part. */
export function encodeInTurns(name: CommandName, answer: object): Promise<Uint8Array[]> {
  return inTurns(encodeAnswerInParts(name, answer, PART_LENGTH));
}

/** The same of a command that answers once its changes are done. */
export function* encodedSteps(name: CommandName, steps: Steps<object>): Steps<Uint8Array[]> {
  return yield* encodeAnswerInParts(name, yield* steps, PART_LENGTH);
}

const slices = new WaitingWorks<() => void>();
let turn: NodeJS.Immediate | undefined;

/** Between two slices everybody else has their turn, however many long works there are. */
export function inTurns<Result>(steps: Steps<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    const slice = () => {
      try {
        const step = takeSlice(steps);
        if (step.done) resolve(step.value);
        else slices.continued.push(slice);
      } catch (error) {
        reject(error as Error);
      }
    };
    slices.fresh.push(slice);
    turn ??= setImmediate(takeTurn);
  });
}

function takeTurn(): void {
  for (const slice of slices.next()) slice();
  turn = slices.isOver ? undefined : setImmediate(takeTurn);
}
