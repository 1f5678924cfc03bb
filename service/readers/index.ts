import type { Asker } from '../asker';
import { FairTurns } from '../fairTurns';
import { ReaderProcess } from './readerProcess';
import { readings, type Limits, type ReadingName, type ResultOf, type ValuesOf } from './readings';

export { Unreadable } from './readerProcess';

const MOST_READERS = 5;
const IDLE_TIME = 30_000;

export interface Follower {
  signal: AbortSignal;
  /** From 0 to 1. */
  onProgress: (part: number) => void;
}

/**
 * Carries out `readings` in processes of their own, each within its limits of time and memory, so
 * that no file can stall the service or take it down. Threads would not do: native code in one can
 * neither be stopped nor held to a size.
 */
export class Readers {
  private readonly turns = new FairTurns(MOST_READERS);
  private readonly busy = new Set<ReaderProcess>();
  private readonly idle = new Map<ReaderProcess, NodeJS.Timeout>();
  isClosed = false;

  /** `limits` hold in place of each reading's own. */
  constructor(private readonly limits: Partial<Limits> = {}) {}

  /** Rejects with `Unreadable` when the content is at fault. */
  read<Name extends ReadingName>(
    asker: Asker,
    name: Name,
    ...values: ValuesOf<Name>
  ): Promise<ResultOf<Name>> {
    const limits = { ...readings[name].limits, ...this.limits };
    return this.turns.run(asker, async () => {
      const reader = this.take();
      try {
        return (await reader.read({ name, values, limits })) as ResultOf<Name>;
      } finally {
        this.giveBack(reader);
      }
    });
  }

  /**
   * For long tasks, whose queues bound their number: it keeps no other reading waiting, and its time
   * begins anew whenever it reports progress.
   */
  async follow<Name extends ReadingName>(
    { signal, onProgress }: Follower,
    name: Name,
    ...values: ValuesOf<Name>
  ): Promise<ResultOf<Name>> {
    signal.throwIfAborted();
    const reader = this.take();
    const limits = { ...readings[name].limits, ...this.limits };
    const stop = () => void reader.close();
    signal.addEventListener('abort', stop);
    try {
      return (await reader.read({ name, values, limits }, onProgress)) as ResultOf<Name>;
    } finally {
      signal.removeEventListener('abort', stop);
      if (signal.aborted) await reader.close();
      this.giveBack(reader);
    }
  }

  async close(): Promise<void> {
    this.isClosed = true;
    for (const timer of this.idle.values()) clearTimeout(timer);
    await Promise.all([...this.busy, ...this.idle.keys()].map((reader) => reader.close()));
  }

  private take(): ReaderProcess {
    if (this.isClosed) throw new Error('The readers are closed');
    const reader = [...this.idle.keys()].findLast((each) => each.isRunning) ?? new ReaderProcess();
    clearTimeout(this.idle.get(reader));
    this.idle.delete(reader);
    this.busy.add(reader);
    return reader;
  }

  private giveBack(reader: ReaderProcess): void {
    this.busy.delete(reader);
    if (!reader.isRunning) return;
    const retire = () => {
      this.idle.delete(reader);
      void reader.close();
    };
    this.idle.set(reader, setTimeout(retire, IDLE_TIME));
  }
}
