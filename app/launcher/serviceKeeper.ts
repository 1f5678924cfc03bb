import type { ChildProcess } from 'node:child_process';
import { setTimeout as delay } from 'node:timers/promises';
import { answers } from './answers';

const LONGEST_START = 60_000;
const FIRST_TRIES = 3;
const LOOK_WHILE_STARTING = 10;
const FIRST_PAUSE = 500;
const LONGEST_PAUSE = 30_000;

/** Sees to it that a service answers at the port: starts one whenever there is none. */
export class ServiceKeeper {
  /** It has started a service, which nobody else will end. */
  hasStarted = false;
  private service_: ChildProcess | undefined;
  private isStopped_ = false;
  private failures_ = 0;

  constructor(
    private readonly port_: number,
    private readonly start_: () => ChildProcess,
    /** Hears of it when no service has come up several times in turn. */
    private readonly onFailing_ = () => {},
  ) {}

  /** Resolves when the service answers or keeps failing to start, and watches over it from then on. */
  async keep(): Promise<void> {
    for (let tries = 0; tries < FIRST_TRIES; tries++) {
      if ((await this.bringUp_()) || this.service_) break;
    }
    void this.watch_();
  }

  stop(): void {
    this.isStopped_ = true;
    this.service_?.kill('SIGTERM');
  }

  private async watch_(): Promise<void> {
    let pause = FIRST_PAUSE;
    while (!this.isStopped_) {
      await delay(pause);
      const isUp = this.service_ !== undefined || (await this.bringUp_());
      pause = isUp ? FIRST_PAUSE : Math.min(2 * pause, LONGEST_PAUSE);
    }
  }

  private async bringUp_(): Promise<boolean> {
    const isUp = await this.tryToBringUp_();
    this.failures_ = isUp || this.service_ || this.isStopped_ ? 0 : this.failures_ + 1;
    if (this.failures_ === FIRST_TRIES) this.onFailing_();
    return isUp;
  }

  private async tryToBringUp_(): Promise<boolean> {
    if (await this.answers_()) return true;
    if (this.isStopped_) return false;
    const forget = () => (this.service_ = undefined);
    this.service_ = this.start_().once('exit', forget).once('error', forget);
    this.hasStarted = true;
    const end = performance.now() + LONGEST_START;
    while (this.service_ && performance.now() < end) {
      await delay(LOOK_WHILE_STARTING);
      if (await this.answers_()) return true;
    }
    return false;
  }

  private answers_(): Promise<boolean> {
    return answers({ host: '127.0.0.1', port: this.port_ });
  }
}
