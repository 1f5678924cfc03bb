import { fork, type ChildProcess } from 'node:child_process';
import { workerScript } from '@base/worker';
import { heldMegabytes } from './heldMegabytes';
import type { Order, Report } from './readings';

const LONGEST_START = 60_000;
/** A reader that holds more after a reading would leave too little to the next one. */
const MOST_IDLE_MEGABYTES = 256;
const hasProcessGroups = process.platform !== 'win32';

/** The content is at fault: it is damaged, of another kind, or `isExcessive` in what it takes. */
export class Unreadable extends Error {
  constructor(
    reason: string,
    readonly isExcessive: boolean,
  ) {
    super(reason);
  }
}

/** One process that carries out one reading after the other. */
export class ReaderProcess {
  private readonly child: ChildProcess;
  private readonly gone: Promise<void>;
  private state: 'running' | 'closed' | 'killed' = 'running';

  /** It ends itself when it holds more than so many megabytes. */
  constructor(most: number) {
    const { script, argv } = workerScript('reader');
    this.child = fork(script, [...argv, `${process.pid}`, `${most}`], {
      execArgv: [],
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
      detached: hasProcessGroups,
    });
    this.gone = new Promise<void>((resolve) => {
      this.child.on('error', () => resolve()).on('exit', () => resolve());
    }).then(() => this.end('killed'));
  }

  get isRunning(): boolean {
    return this.state === 'running';
  }

  /** With the programs that it has started. */
  get megabytes(): number {
    return heldMegabytes(this.child.pid!);
  }

  /** It has so many milliseconds from when it begins to its end, however far it gets. */
  read(order: Order, milliseconds: number, onProgress?: (part: number) => void): Promise<unknown> {
    const { child } = this;
    let hasBegun = false;
    let deadline = setTimeout(() => this.end('killed'), LONGEST_START);
    return new Promise((resolve, reject) => {
      const lose = () =>
        reject(
          hasBegun && this.state !== 'closed'
            ? new Unreadable('Reading it takes too much time or memory', true)
            : new Error('The reader did not start, or was closed'),
        );
      child.once('error', lose).once('disconnect', lose);
      child.on('message', (report: Report) => {
        if (report.kind === 'progress') return onProgress?.(report.part);
        if (report.kind === 'begun') {
          hasBegun = true;
          clearTimeout(deadline);
          deadline = setTimeout(() => this.end('killed'), milliseconds);
          return;
        }
        child.off('error', lose).off('disconnect', lose);
        if (report.megabytes > MOST_IDLE_MEGABYTES) this.end('closed');
        if (report.kind === 'done') resolve(report.result);
        else reject(new Unreadable(report.reason, false));
      });
      child.send(order);
    }).finally(() => {
      clearTimeout(deadline);
      child.removeAllListeners('message');
      if (!child.connected) this.end('killed');
    });
  }

  async close(): Promise<void> {
    this.end('closed');
    await this.gone;
  }

  /** With the programs that it has started. A reading that is "killed" was at fault. */
  end(state: 'closed' | 'killed'): void {
    if (!this.isRunning) return;
    this.state = state;
    const { pid } = this.child;
    try {
      if (pid) process.kill(hasProcessGroups ? -pid : pid, 'SIGKILL');
    } catch {
      // It has ended by itself.
    }
  }
}
