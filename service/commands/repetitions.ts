/**
 * Clients repeat a command whose answer was lost. All but those that only read carry an id of their own, under
 * which the answer is kept for a day, stored within the command's own commit. Uploads are so many, and so surely
 * known again, that theirs are spared. What was copied, restored or moved to another space, but has been taken
 * away since, is done anew.
 */
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import type { Item } from '../rights';
import type { Store } from '../store';
import type { Steps } from '../store/commits';
import { contentOf, Results, type KeptResult } from './changes';

/** Gives a repeated command the first answer. One that comes while the first is under way waits for it. */
export class Repetitions {
  private readonly underWay = new Map<string, Promise<Uint8Array[]>>();

  run(memory: AnswerMemory, carryOut: () => Promise<Uint8Array[]>): Promise<Uint8Array[]> {
    const known = this.underWay.get(memory.key);
    if (known) return known;
    const first = this.runFirst(memory, carryOut).finally(() => this.underWay.delete(memory.key));
    this.underWay.set(memory.key, first);
    return first;
  }

  private async runFirst(
    memory: AnswerMemory,
    carryOut: () => Promise<Uint8Array[]>,
  ): Promise<Uint8Array[]> {
    const known = memory.recall();
    if (known) return known;
    try {
      const answer = await carryOut();
      await memory.keepAfterwards(answer);
      return answer;
    } catch (error) {
      if (error instanceof Refusal) {
        await memory.keepAfterwards([Buffer.from(error.message)], error.code);
      }
      throw error;
    }
  }
}

/** What one command leaves for its repetition, also across a crash. */
export class AnswerMemory {
  /** Of the command's items, before and after a crash that broke it off. */
  results = new Results([]);
  private hasAnswer = false;
  private isSpared = false;

  /** `id`: chosen by the sender, and kept through all repetitions. */
  constructor(
    private readonly store: Store,
    private readonly uin: number,
    private readonly id: string,
  ) {}

  get key(): string {
    return `${this.uin} ${this.id}`;
  }

  /**
   * The first answer; throws it where it was a refusal. None where something that the command has brought was
   * taken away since, or is the copy of what has another content by now: who asks again much later wants
   * it as it is, and that is done anew.
   */
  recall(): Uint8Array[] | undefined {
    const parts = this.store.answers.find(this.uin, this.id);
    const results = parts
      .filter(({ isAnswer }) => !isAnswer)
      .flatMap(({ content }) => JSON.parse(content.toString()) as KeptResult[]);
    const valid = results.map((result) => (this.holds(result) ? result : undefined));
    if (valid.includes(undefined)) {
      this.store.answers.forget(this.uin, this.id);
      this.results = new Results(valid, 0);
      return undefined;
    }
    const last = parts.at(-1);
    if (!last?.isAnswer) {
      this.results = new Results(results);
      return undefined;
    }
    const [code, bytes] = [last.content.readInt32LE(), last.content.subarray(CODE_LENGTH)];
    if (code !== resultCodes.done) throw Refusal.again({ retcode: code, retmsg: bytes.toString() });
    return [bytes];
  }

  /** Runs the steps, and keeps in each commit what belongs to its changes. */
  keepWith(steps: Steps<Uint8Array[]>): Promise<Uint8Array[]> {
    return this.store.commits.inSlices(steps, (step) => {
      this.keepResults();
      if (step.done) this.keep(step.value);
    });
  }

  /** The command will know itself again by what it has made. A refusal is still kept. */
  spare(): void {
    this.isSpared = true;
  }

  keep(answer: Uint8Array[], code: number = resultCodes.done): void {
    this.hasAnswer = true;
    if (this.isSpared && code === resultCodes.done) return;
    const head = Buffer.alloc(CODE_LENGTH);
    head.writeInt32LE(code);
    const content = Buffer.concat([head, ...answer]);
    this.store.answers.keep(this.uin, this.id, { isAnswer: true, content });
  }

  /** For what no commit of the command's own has kept. An answer is given even where it can't be kept. */
  async keepAfterwards(answer: Uint8Array[], refusal?: number): Promise<void> {
    if (this.hasAnswer && refusal === undefined) return;
    await this.store.commits.run(() => this.keep(answer, refusal)).catch(() => undefined);
  }

  private holds({ retcode, brought, original }: KeptResult): boolean {
    if (!brought || retcode !== resultCodes.done) return true;
    const item = this.findItem(brought.key);
    const source = original && this.findItem(original.key);
    const isCurrent = !source || contentOf(this.store, source) === original.content;
    return item?.space === brought.space && item.recycled === null && isCurrent;
  }

  private findItem(key: string): Item | undefined {
    const { folders, files } = this.store;
    return folders.byKey(key) ?? files.byKey(key);
  }

  private keepResults(): void {
    const results = this.results.takeNew();
    if (results.length === 0) return;
    const content = Buffer.from(JSON.stringify(results));
    this.store.answers.keep(this.uin, this.id, { isAnswer: false, content });
  }
}

const CODE_LENGTH = 4;
