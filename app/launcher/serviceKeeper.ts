import type { ChildProcess } from 'node:child_process';
import { setTimeout as delay } from 'node:timers/promises';
import { FOLDER_IS_IN_USE } from '@base/serviceEnds';
import { isOthersPlace, type Place } from '@base/socketOwner';
import { answers } from './answers';

const LONGEST_START = 60_000;
const FIRST_TRIES = 3;
const LOOK_WHILE_STARTING = 10;
const FIRST_PAUSE = 500;
const LONGEST_PAUSE = 30_000;

/** Sees to it that a service answers at the place: starts one whenever there is none. */
export class ServiceKeeper {
  private service_: ChildProcess | undefined;
  private isStopped_ = false;
  private failures_ = 0;
  /** Another service has the folder, and was waited for. */
  private isShutOut_ = false;

  constructor(
    private readonly place_: Place,
    private readonly start_: () => ChildProcess,
    /** Hears of it when no service has come up several times in turn. */
    private readonly onFailing_ = () => {},
  ) {}

  /**
   * Resolves when the service answers or keeps failing to start, and watches over it from then on.
   * Answers whether there is one.
   */
  async keep(): Promise<boolean> {
    let isThere = false;
    for (let tries = 0; tries < FIRST_TRIES && !isThere && !this.isShutOut_; tries++) {
      isThere = (await this.bringUp_()) || this.service_ !== undefined;
    }
    void this.watch_();
    return isThere;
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
    this.service_.once('exit', (code) => (this.isShutOut_ = code === FOLDER_IS_IN_USE));
    const end = performance.now() + LONGEST_START;
    while (this.service_ && performance.now() < end) {
      await delay(LOOK_WHILE_STARTING);
      if (await this.answers_()) return true;
    }
    return false;
  }

  /** Whoever else had the place would be told the password and the tickets. */
  private async answers_(): Promise<boolean> {
    return (await answers(this.place_)) && !isOthersPlace(this.place_);
  }
}
