import { setImmediate as nextTurn } from 'node:timers/promises';
import { encodeAnswerInParts, type CommandName } from '@protocol';
import type { Steps } from '../store/commits';
import type { Actor } from './command';

/** Entries that are read in one go; other requests have their turn before the next ones. */
export const PART_LENGTH = 1000;

/** Milliseconds of work after which others have their turn. */
const TURN_TIME = 10;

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

async function inTurns<Result>(steps: Steps<Result>): Promise<Result> {
  for (let began = performance.now(); ;) {
    const step = steps.next();
    if (step.done) return step.value;
    if (performance.now() - began < TURN_TIME) continue;
    await nextTurn();
    began = performance.now();
  }
}
