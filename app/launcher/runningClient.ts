import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { localFolder } from '@base/client/localFolder';
import { instanceSocket, tellRunningInstance } from '@base/client/runningInstance';
import { answers } from './answers';

const LOOK = 500;
/** Bounds the wait for a process that lives and never listens: its number may be another one's by now. */
const QUIET_LOOKS = 40;

/** The client that holds the lock. One that has started itself anew is no child of the launcher. */
export class RunningClient {
  private readonly folder_: string;

  constructor(applicationData: string) {
    this.folder_ = join(localFolder(applicationData), 'shell');
  }

  /**
   * Hands this start over. Answers false when there is no client to take it. One of another service than it
   * names quits first, unless its user stays.
   */
  async takes(argv: string[], service?: string): Promise<boolean> {
    const start = { argv, workingFolder: process.cwd(), service };
    for (;;) {
      const answer = await tellRunningInstance(instanceSocket(this.folder_), start);
      if (answer !== 'gone') return answer !== 'nobody';
      // It may just have been starting itself anew.
      if (!(await this.comes_())) return false;
    }
  }

  /**
   * A client that switches account ends and starts anew, so a short silence is not the end while the
   * one named next lives. One that an update has replaced is.
   */
  async ended(isReplaced: () => boolean): Promise<void> {
    for (let quiet = 0; quiet < QUIET_LOOKS && !isReplaced(); await delay(LOOK)) {
      quiet = (await this.isThere_()) ? 0 : quiet + 1;
      if (quiet && !this.isAlive_()) return;
    }
  }

  /** Asks it to quit in order. Its user may tell it to stay. */
  async quit(): Promise<void> {
    if (!(await this.comes_())) return;
    const pid = this.pid_();
    try {
      if (pid > 0) process.kill(pid, 'SIGTERM');
    } catch {
      // It has just ended.
    }
  }

  /** Whether there is one. While it starts anew it doesn't listen yet. */
  private async comes_(): Promise<boolean> {
    for (let looks = 0; !(await this.isThere_()); looks++) {
      if (looks === QUIET_LOOKS || !this.isAlive_()) return false;
      await delay(LOOK);
    }
    return true;
  }

  /** Where this program itself was named next, no other client is to come. */
  private isAlive_(): boolean {
    try {
      const pid = this.pid_();
      return pid !== process.pid && pid !== process.ppid && process.kill(pid, 0);
    } catch {
      return false;
    }
  }

  private pid_(): number {
    return Number(readFileSync(join(this.folder_, 'instance.pid'), 'utf8'));
  }

  private isThere_(): Promise<boolean> {
    return answers(instanceSocket(this.folder_));
  }
}
