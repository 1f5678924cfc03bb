import { setImmediate as nextTurn } from 'node:timers/promises';
import { encodeAnswer, encodeAnswerPart, joinAnswer, type CommandName } from '@protocol';
import type { Steps } from '../store/commits';
import type { Actor } from './command';

/** Entries that are read in one go; other requests have their turn before the next ones. */
export const PART_LENGTH = 1000;

/** Milliseconds of reading after which others have their turn. */
const TURN_TIME = 10;

/** A long reading. All its steps see the drive at one moment, whatever changes in the meantime. */
export async function readInTurns<Reader extends Actor, Result>(
  actor: Reader,
  read: (reader: Reader) => Steps<Result>,
): Promise<Result> {
  const store = actor.store.snapshot();
  try {
    const steps = read({ ...actor, store });
    for (let began = performance.now(); ;) {
      const step = steps.next();
      if (step.done) return step.value;
      if (performance.now() - began < TURN_TIME) continue;
      await nextTurn();
      began = performance.now();
    }
  } finally {
    store.close();
  }
}

/** The bytes of an answer; its long lists are encoded part by part. */
export async function encodeInTurns(name: CommandName, answer: object): Promise<Uint8Array[]> {
  const lists = Object.entries(answer).filter(
    (field): field is [string, unknown[]] =>
      Array.isArray(field[1]) && field[1].length > PART_LENGTH,
  );
  if (lists.length === 0) return [encodeAnswer(name, answer as never)];
  const rest = { ...answer, ...Object.fromEntries(lists.map(([field]) => [field, []])) };
  const parts = [encodeAnswerPart(name, rest as never)];
  for (const [field, list] of lists) {
    for (let start = 0; start < list.length; start += PART_LENGTH) {
      await nextTurn();
      const part = { [field]: list.slice(start, start + PART_LENGTH) };
      parts.push(encodeAnswerPart(name, part as never));
    }
  }
  return joinAnswer(name, parts);
}
