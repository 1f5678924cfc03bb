const reloads = { most: 3, mostOfNotice: 6, within: 60_000 };

/**
 * A crashed page comes up anew, but one that crashes at once would do so for ever. After some times a
 * notice takes its place, until the user asks for the page again.
 */
export class CrashLimit {
  private crashes: number[] = [];
  private isNoticeDue = false;
  private isNoticeShown = false;

  /** What to load after a crash; nothing where even the notice crashes again and again. */
  afterCrash(): 'page' | 'notice' | 'nothing' {
    const now = performance.now();
    this.crashes = [...this.crashes.filter((time) => now - time < reloads.within), now];
    if (this.isNoticeShown && this.crashes.length > reloads.mostOfNotice) return 'nothing';
    this.isNoticeDue = this.crashes.length > reloads.most;
    return this.isNoticeDue ? 'notice' : 'page';
  }

  /** Whether what the window loads now is the notice. */
  takeNotice(): boolean {
    this.isNoticeShown = this.isNoticeDue;
    this.isNoticeDue = false;
    return this.isNoticeShown;
  }
}
