/**
 * Whatever makes sense of a file's bytes does so by `core.readers.read(asker, name, …)`, in a process of its
 * own with a deadline. One limit of memory holds for all of them and the programs that they start. What is
 * kept by a content's digest must not depend on a name. A new kind of reading is a function in `contents/`
 * and its entry in `readings.ts`.
 */
import type { Asker } from '../asker';
import { FairTurns } from '../fairTurns';
import { ReaderProcess } from './readerProcess';
import { readings, type ReadingName, type ResultOf, type ValuesOf } from './readings';

export { Unreadable } from './readerProcess';

const MOST_READERS = 8;
/** Milliseconds after which a reading gives way where all readers are taken. */
const MOMENT = 2000;
const IDLE_TIME = 30_000;
/** All readers together, with the programs that they have started. */
const MOST_MEGABYTES = 1100;
const BETWEEN_WEIGHINGS = 100;

export interface Wish {
  /** None for what nobody waits for. It takes no turns, so it is read one at a time. */
  asker?: Asker;
  signal?: AbortSignal;
  /** From 0 to 1. It stands still while a reading that had to begin anew makes up for that. */
  onProgress?: (part: number) => void;
  /** In place of the time that such readings have. */
  milliseconds?: number;
}

interface Limits {
  megabytes: number;
  milliseconds?: number;
}

/**
 * Carries out `readings` in processes of their own, each with a limit of time and all with one of memory,
 * so that no file can stall the service or take it down. Threads would not do: native code in one can
 * neither be stopped nor held to a size.
 */
export class Readers {
  private readonly turns = new FairTurns(MOST_READERS, MOMENT);
  private readonly busy = new Map<ReaderProcess, Asker | undefined>();
  private readonly idle = new Map<ReaderProcess, NodeJS.Timeout>();
  private weighing?: NodeJS.Timeout;
  isClosed = false;

  /** The time holds in place of each reading's own. */
  constructor(private readonly limits: Limits = { megabytes: MOST_MEGABYTES }) {}

  /** Rejects with `Unreadable` when the content is at fault. */
  read<Name extends ReadingName>(
    wish: Asker | Wish,
    name: Name,
    ...values: ValuesOf<Name>
  ): Promise<ResultOf<Name>> {
    const { asker, signal, onProgress, ...own } = typeof wish === 'object' ? wish : { asker: wish };
    const milliseconds =
      own.milliseconds ?? this.limits.milliseconds ?? readings[name].milliseconds;
    let furthest = 0;
    const report = (part: number) => onProgress?.((furthest = Math.max(furthest, part)));
    const work = async (giveWay?: AbortSignal) => {
      const reader = this.take(asker);
      const ends = AbortSignal.any([signal ?? [], giveWay ?? []].flat());
      const stop = () => void reader.close();
      ends.addEventListener('abort', stop);
      try {
        return (await reader.read({ name, values }, milliseconds, report)) as ResultOf<Name>;
      } finally {
        ends.removeEventListener('abort', stop);
        if (ends.aborted) await reader.close();
        this.giveBack(reader);
      }
    };
    return asker === undefined ? work() : this.turns.run(asker, work, signal);
  }

  async close(): Promise<void> {
    this.isClosed = true;
    for (const timer of this.idle.values()) clearTimeout(timer);
    await Promise.all([...this.busy.keys(), ...this.idle.keys()].map((reader) => reader.close()));
  }

  private take(asker?: Asker): ReaderProcess {
    if (this.isClosed) throw new Error('The readers are closed');
    const idle = [...this.idle.keys()].findLast((each) => each.isRunning);
    const reader = idle ?? new ReaderProcess(this.limits.megabytes);
    clearTimeout(this.idle.get(reader));
    this.idle.delete(reader);
    this.busy.set(reader, asker);
    this.weighing ??= setInterval(() => this.weigh(), BETWEEN_WEIGHINGS);
    return reader;
  }

  private giveBack(reader: ReaderProcess): void {
    this.busy.delete(reader);
    if (this.busy.size === 0) {
      clearInterval(this.weighing);
      this.weighing = undefined;
    }
    if (!reader.isRunning) return;
    const retiring = setTimeout(() => this.retire(reader), IDLE_TIME);
    this.idle.set(reader, retiring);
  }

  private retire(reader: ReaderProcess): void {
    clearTimeout(this.idle.get(reader));
    this.idle.delete(reader);
    void reader.close();
  }

  /** Of too much, the idle ones go first; then the largest reading of whoever holds the most. */
  private weigh(): void {
    const [busy, idle] = [[...this.busy.keys()], [...this.idle.keys()]];
    const weights = new Map([...busy, ...idle].map((reader) => [reader, reader.megabytes]));
    const sumOf = (some: ReaderProcess[]) =>
      some.reduce((sum, reader) => sum + weights.get(reader)!, 0);
    if (sumOf([...busy, ...idle]) <= this.limits.megabytes) return;
    if (idle.length > 0) return idle.forEach((reader) => this.retire(reader));
    const ofAsker = (reader: ReaderProcess) =>
      sumOf(busy.filter((each) => this.busy.get(each) === this.busy.get(reader)));
    busy.sort((a, b) => ofAsker(b) - ofAsker(a) || sumOf([b]) - sumOf([a]))[0].end('killed');
  }
}
