import { createHash } from 'node:crypto';
import type { Database } from './database';
import { seal, unseal } from './sealing';

/** A computer that has slept through the night sends again in the morning what the sleep has cut off. */
const KEPT_FOR = 24 * 60 * 60 * 1000;
/** An account's newest answers that fit stay; others' are never touched. */
const BYTES_OF_ACCOUNT = 16 * 1024 * 1024;
const BYTES_OF_ROW = 512;

/** Of the answer itself, or of what a long command has done so far. */
export interface KeptPart {
  isAnswer: boolean;
  content: Buffer;
}

interface Row {
  is_answer: number;
  nonce: Buffer;
  content: Buffer;
  tag: Buffer;
}

/**
 * What commands were answered, under the ids that their senders chose. Answers hold tickets and
 * passwords, which the database must not tell: only who knows the id can read them.
 */
export class Answers {
  constructor(
    private readonly database: Database,
    private readonly now: () => number,
  ) {}

  /** What was kept for the command, in its order. */
  find(uin: number, id: string): KeptPart[] {
    return this.database
      .prepare<[Buffer, number], Row>(
        'SELECT * FROM answers WHERE command = ? AND ends > ? ORDER BY id',
      )
      .all(digestOf(uin, id), this.now())
      .map(({ is_answer, nonce, content, tag }) => ({
        isAnswer: is_answer === 1,
        content: unseal(keyOf(id), [nonce, content, tag]),
      }));
  }

  keep(uin: number, id: string, { isAnswer, content }: KeptPart): void {
    this.removeEnded();
    const last = this.database.prepare('SELECT max(reach) FROM answers WHERE uin = ?').pluck();
    const reach = Number(last.get(uin) ?? 0) + content.length + BYTES_OF_ROW;
    this.database
      .prepare('DELETE FROM answers WHERE uin = ? AND reach <= ?')
      .run(uin, reach - BYTES_OF_ACCOUNT);
    this.database
      .prepare(
        `INSERT INTO answers (command, uin, is_answer, nonce, content, tag, reach, ends)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(
        digestOf(uin, id),
        uin,
        Number(isAnswer),
        ...seal(keyOf(id), content),
        reach,
        this.now() + KEPT_FOR,
      );
  }

  forget(uin: number, id: string): void {
    this.database.prepare('DELETE FROM answers WHERE command = ?').run(digestOf(uin, id));
  }

  removeEnded(): void {
    this.database.prepare('DELETE FROM answers WHERE ends <= ?').run(this.now());
  }
}

function digestOf(uin: number, id: string): Buffer {
  return createHash('sha256').update(`${uin} ${id}`).digest();
}

function keyOf(id: string): Buffer {
  return createHash('sha256').update(`key ${id}`).digest();
}
