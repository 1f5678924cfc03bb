import type { WindowsService } from '../windows';

/** Passes reports to the main window's report module; without a main window they are dropped. */
export class ReportService {
  constructor(
    private readonly windows_: WindowsService,
    private readonly mainPage_: string,
  ) {}

  report(id: string, content: unknown): void {
    this.windows_.get(this.mainPage_)?.send('nativeReport', { id, content });
  }

  ulmo(options: Record<string, unknown>): void {
    this.windows_.get(this.mainPage_)?.send('ulmoReport', options);
  }
}
