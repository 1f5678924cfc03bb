import type { UpdatedApplication } from '../updater';

/** What an update finds of the client before anybody has signed in: no window, nothing to save. */
export class SigningInApplication implements UpdatedApplication {
  hasQuit = false;

  constructor(private readonly closes_: (() => Promise<unknown>)[]) {}

  window(): undefined {
    return undefined;
  }

  focusOrReOpen(): void {}

  async quit(): Promise<boolean> {
    if (this.hasQuit) return false;
    this.hasQuit = true;
    await Promise.allSettled(this.closes_.map((close) => close()));
    return true;
  }
}
