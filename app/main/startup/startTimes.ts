import { enviroment } from '../common';

/** The date at the process's start, and the time since. */
const now = () => Math.round(performance.timeOrigin + performance.now());

/** When the steps of the start were reached; the main window's speed monitor reads them. */
export class StartTimes {
  readonly startTime = Math.round(performance.timeOrigin);
  /** The modules have loaded. */
  readonly mainStartTime = now();
  /** From there until the data folders exist, in milliseconds. */
  mainInitTime = 0;
  /** From there until the user is signed in, in milliseconds. */
  mainIpcTime = 0;
  /** The user is signed in. */
  mainBaseTime = 0;

  constructor() {
    if (enviroment.devMode)
      console.log(`require index cost ${this.mainStartTime - this.startTime}`);
  }

  foldersExist(): void {
    this.mainInitTime = now() - this.mainStartTime;
  }

  signedIn(): void {
    this.mainBaseTime = now();
    this.mainIpcTime = this.mainBaseTime - this.mainStartTime - this.mainInitTime;
  }
}
