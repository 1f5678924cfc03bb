import { Silence } from '@base/http';
import { LONGEST_OUTAGE, outagePauses } from '@base/outage';
import { connectionLost, TransferError } from './transferError';

/** The first repetition is for a stale connection. */
const pauses = [0, ...outagePauses];

/** With these the system says that nobody has answered, that nobody is there, or that it has no network. */
const silences = ['ETIMEDOUT', 'EHOSTUNREACH', 'ECONNREFUSED', 'ENETUNREACH', 'EAI_AGAIN'];

/**
 * Repeats work that fails for reasons which pass by themselves, about half a minute long, and longer
 * while the line is silent. Progress (`wentOn`) starts the count anew. A `TransferError` ends it at once.
 */
export class Persistence {
  private failures = 0;
  /** Those of them that weren't silent. */
  private refusals = 0;
  private firstFailure = 0;

  /** The first failure may be a stale connection's; a second one in a row is an outage. */
  get hasFailed(): boolean {
    return this.failures > 0;
  }

  constructor(private readonly signal: AbortSignal) {}

  wentOn(): void {
    this.failures = this.refusals = 0;
  }

  /** Waits for the next try, or throws when there is none. */
  async failed(error: unknown): Promise<void> {
    if (error instanceof TransferError || this.signal.aborted) throw error;
    if (this.failures === 0) this.firstFailure = performance.now();
    const { code = '' } = error as NodeJS.ErrnoException;
    const isSilent = error instanceof Silence || silences.includes(code);
    const mayWake = isSilent && performance.now() - this.firstFailure < LONGEST_OUTAGE;
    // Who answers again after a long silence may still be starting.
    const count = isSilent ? this.failures : this.refusals;
    if (count >= pauses.length && !mayWake) throw connectionLost();
    const pause = pauses[this.failures] ?? pauses.at(-1)!;
    this.failures += 1;
    if (!isSilent) this.refusals += 1;
    if (pause > 0) await this.wait(pause);
    this.signal.throwIfAborted();
  }

  private wait(milliseconds: number): Promise<void> {
    return new Promise((resolve) => {
      const end = () => {
        clearTimeout(timer);
        this.signal.removeEventListener('abort', end);
        resolve();
      };
      const timer = setTimeout(end, milliseconds);
      this.signal.addEventListener('abort', end);
    });
  }
}

/** Whether the server may do what it is asked in a moment. Any other refusal is final. */
export function isPassing(status: number): boolean {
  return status >= 500 || status === 429 || status === 408;
}
