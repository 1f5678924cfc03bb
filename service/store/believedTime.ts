import type { Database } from './database';

const DAY = 24 * 60 * 60 * 1000;
const longestStep = DAY;
const probation = 2 * DAY;

interface Clock {
  believed: number;
  leapt_to: number | null;
}

/**
 * The time by which things are deleted for good. It follows the clock, but believes a leap ahead
 * only once the clock has gone on from there for some days: a wrong date is soon put right.
 */
export function believedTime(database: Database, now: number): number {
  const before = database.prepare<[], Clock>('SELECT believed, leapt_to FROM clock').get();
  const clock = before ? advance(before, now) : { believed: now, leapt_to: null };
  database.prepare('INSERT OR REPLACE INTO clock VALUES (1, @believed, @leapt_to)').run(clock);
  return clock.believed;
}

function advance({ believed, leapt_to: leaptTo }: Clock, now: number): Clock {
  if (now - believed <= longestStep) return { believed: now, leapt_to: null };
  if (leaptTo === null || now < leaptTo) return { believed, leapt_to: now };
  if (now - leaptTo < probation) return { believed, leapt_to: leaptTo };
  return advance({ believed: leaptTo + probation, leapt_to: null }, now);
}
