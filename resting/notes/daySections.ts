import { today } from '@shared/base/today';
import type { NoteNode } from '@shared/model/noteNode';

const DAY = 24 * 60 * 60 * 1000;

/** The notes by the day of their last change. New ones without an id lead today's. */
export function daySections(notes: readonly NoteNode[], midnight = today()) {
  const between = (from: number, to: number) =>
    notes.filter((note) => note.getModifyTime() >= from && note.getModifyTime() < to);
  const rank = (note: NoteNode) => (note.getId() ? note.getModifyTime() : Number.MAX_SAFE_INTEGER);
  return {
    today: between(midnight, Infinity).sort((left, right) => rank(right) - rank(left)),
    yesterday: between(midnight - DAY, midnight),
    last7day: between(midnight - 7 * DAY, midnight - DAY),
    over7day: between(-Infinity, midnight - 7 * DAY),
  };
}
