import { inOrder } from '@shared/base/inOrder';
import type { Order, Report, ResultOf, ValuesOf, WorkName } from './previewWorker';

const LONGEST_START = 60_000;
const IDLE_TIME = 30_000;
/** Others wait for their turn meanwhile, but a new start costs time, too. */
const LONGEST_UNWANTED = 1000;

/** Does one thing after the other, and starts anew when one has taken too long. */
export class EndableWorker {
  private worker: Worker | undefined;
  private readonly inTurn = inOrder();
  private idle: number | undefined;

  /** Answers nothing when it is not wanted any more. Rejects with a `RangeError` what exceeds the limits. */
  run<Name extends WorkName>(
    name: Name,
    values: Readonly<ValuesOf<Name>>,
    longest: number,
    isWanted: () => boolean,
  ): Promise<ResultOf<Name> | undefined> {
    return this.inTurn(async () => {
      if (!isWanted()) return undefined;
      const result = await this.carryOut({ name, values: [...values] }, longest, isWanted);
      return result as ResultOf<Name> | undefined;
    });
  }

  private carryOut(order: Order, longest: number, isWanted: () => boolean): Promise<unknown> {
    clearTimeout(this.idle);
    const worker = (this.worker ??= new Worker(new URL('./previewWorker.ts', import.meta.url), {
      type: 'module',
    }));
    let check: number | undefined;
    const result = new Promise((resolve, reject) => {
      let deadline: number;
      const giveUp = () => {
        this.end();
        reject(new RangeError('It takes too long'));
      };
      const giveUpAfter = (time: number) => {
        // A window that was busy itself hears the answer first.
        const listenOnce = () => (deadline = window.setTimeout(giveUp));
        deadline = window.setTimeout(listenOnce, time);
      };
      giveUpAfter(LONGEST_START);
      worker.onmessage = ({ data }: MessageEvent<Report>) => {
        clearTimeout(deadline);
        if ('begun' in data) {
          giveUpAfter(longest);
          check = window.setInterval(() => {
            if (isWanted()) return;
            clearTimeout(deadline);
            this.end();
            resolve(undefined);
          }, LONGEST_UNWANTED);
        } else if ('error' in data) reject(data.error);
        else resolve(data.result);
      };
      worker.onerror = ({ message }) => {
        clearTimeout(deadline);
        this.end();
        reject(new Error(message));
      };
      worker.postMessage(order);
    });
    return result.finally(() => {
      clearInterval(check);
      this.idle = window.setTimeout(() => this.end(), IDLE_TIME);
    });
  }

  private end(): void {
    this.worker?.terminate();
    this.worker = undefined;
  }
}
