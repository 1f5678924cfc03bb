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
  private isKept_ = false;
  private isAsking_ = false;
  private saveEnded_: (isSaved: boolean) => void = () => {};
  private settling_: Promise<boolean> | undefined;

  constructor(private readonly parts_: UnsavedWorkParts) {}

  get isThere(): boolean {
    return this.isThere_;
  }

  /** Nothing of it would be lost: the next page goes on with it. */
  get isKept(): boolean {
    return this.isKept_;
  }

  /** The window's messages. */
  readonly channels = {
    'zv:unsavedWork': (isThere: unknown, isKept: unknown) => {
      const wasThere = this.isThere_;
      this.isThere_ = isThere === true;
      this.isKept_ = isKept === true;
      // It has been saved while the user is asked; the page knows whether that was all.
      const isGone = wasThere && !this.isThere_;
      if (this.isAsking_ && isGone) this.parts_.window()?.send('zv:saveWork');
    },
    'zv:workSaved': (isSaved: unknown) => this.saveEnded_(isSaved === true),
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
    let failed = (): void => {};
    const failure = new Promise<false>((resolve) => (failed = () => resolve(false)));
    const saved = new Promise<true>((resolve) => {
      this.saveEnded_ = (isSaved) => (isSaved ? resolve(true) : failed());
    });
    window.send('zv:saveWork');
    const isSaved = await within(Promise.race([saved, failure]), LONGEST_SAVE, () => false);
    const mayEnd = isSaved || (await this.ask_(saved));
    if (mayEnd) this.isThere_ = false;
    return mayEnd;
  }

  private async ask_(saved: Promise<true>): Promise<boolean> {
    this.isAsking_ = true;
    try {
      return await Promise.race([saved, this.parts_.askToGiveUp(saved)]);
    } finally {
      this.isAsking_ = false;
    }
  }
}
