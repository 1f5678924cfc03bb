import { within } from '../common';
import type { ManagedWindow } from '../windows';

export interface UnsavedWorkParts {
  window(): ManagedWindow | undefined;
  /** Answers whether the user gives the work up. The question goes when that is `saved` after all. */
  askToGiveUp(saved: Promise<unknown>): Promise<boolean>;
}

const LONGEST_SAVE = 10_000;

/** What the user wrote in the main window and the service doesn't have yet. */
export class UnsavedWork {
  private isThere_ = false;
  private saved_: (isSaved: boolean) => void = () => {};
  private settling_: Promise<boolean> | undefined;

  constructor(private readonly parts_: UnsavedWorkParts) {}

  get isThere(): boolean {
    return this.isThere_;
  }

  /** The window's messages. */
  readonly channels = {
    'zv:unsavedWork': (isThere: unknown) => void (this.isThere_ = isThere === true),
    'zv:workSaved': (isSaved: unknown) => this.saved_(isSaved === true),
  };

  /** Nothing can save it any more. What it has kept on this computer, the next page tells of. */
  pageGone(): void {
    this.isThere_ = false;
  }

  /** Has it saved, and asks the user when that fails. Answers whether the client may end. */
  settle(): Promise<boolean> {
    return (this.settling_ ??= this.saveOrAsk_().finally(() => (this.settling_ = undefined)));
  }

  private async saveOrAsk_(): Promise<boolean> {
    const window = this.parts_.window();
    if (!window?.hasPage) return true;
    const answer = new Promise<boolean>((resolve) => (this.saved_ = resolve));
    window.send('zv:saveWork');
    const mayEnd = (await within(answer, LONGEST_SAVE, () => false)) || (await this.ask_(answer));
    if (mayEnd) this.isThere_ = false;
    return mayEnd;
  }

  private ask_(answer: Promise<boolean>): Promise<boolean> {
    const saved = new Promise<true>(
      (resolve) => void answer.then((isSaved) => isSaved && resolve(true)),
    );
    return Promise.race([saved, this.parts_.askToGiveUp(saved)]);
  }
}
