import type { Answer, Question } from '../remote/wire';
import type { PageNote } from './desktop';

export interface Outbox {
  /** Notes of one turn leave as one message. */
  note: (note: PageNote) => void;
  /** Blocks. Every note before it is dealt with first. */
  ask: (question: Question) => Answer;
  /** So many notes have reached the main process. */
  taken: (count: number) => void;
}

/**
 * All that a page says, in its order. A question travels another way than notes and may overtake
 * them, so it carries those along that are not acknowledged yet. Runs in the page, see `desktop.ts`.
 */
export function createOutbox(
  visit: string,
  post: (text: string) => void,
  request: (text: string) => string,
): Outbox {
  const head = JSON.stringify({ visit }).slice(0, -1);
  /** As texts, so that a later change of an argument changes nothing. */
  const unacknowledged: string[] = [];
  let acknowledged = 0;
  let sent = 0;

  const takeFrom = (first: number): string => {
    const notes = unacknowledged.slice(first - acknowledged).join();
    sent = acknowledged + unacknowledged.length;
    return `${head},"first":${first},"notes":[${notes}]`;
  };
  const flush = (): void => {
    if (sent < acknowledged + unacknowledged.length) post(`${takeFrom(sent)}}`);
  };
  const taken = (count: number): void => {
    if (count <= acknowledged) return;
    unacknowledged.splice(0, count - acknowledged);
    acknowledged = count;
  };

  return {
    note(note) {
      const number = acknowledged + unacknowledged.push(JSON.stringify(note)) - 1;
      if (number === sent) queueMicrotask(flush);
    },
    ask(question) {
      const text = JSON.stringify(question);
      const sentBefore = sent;
      try {
        const answer = request(`${takeFrom(acknowledged)},"question":${text}}`);
        taken(sent);
        return JSON.parse(answer) as Answer;
      } catch (error) {
        // A page that is being left may not block; what it had to say still goes out.
        sent = Math.max(sentBefore, acknowledged);
        throw error;
      }
    },
    taken,
  };
}
