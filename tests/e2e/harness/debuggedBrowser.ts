import { setTimeout as delay } from 'node:timers/promises';
import { chromium, type Browser, type Page } from 'playwright-core';

const LONGEST_WAIT = 120_000;
/** For whatever a test awaits in a window: a busy machine takes its time. */
const PATIENCE = 60_000;

/** The windows of a shell that was started with a debugging port. */
export class DebuggedBrowser {
  private browser?: Browser;

  constructor(private readonly port: number) {}

  /** The window that shows the page of that name, as soon as there is one. */
  async window(name: string, end: () => string | undefined): Promise<Page> {
    const until = performance.now() + LONGEST_WAIT;
    while (performance.now() < until && end() === undefined) {
      const found = (await this.pages()).find((page) => pathOf(page).startsWith(`/${name}/`));
      if (found) return found;
      await delay(50);
    }
    throw new Error(`The client showed no window "${name}": ${end() ?? 'it still runs'}`);
  }

  async close(): Promise<void> {
    await this.browser?.close().catch(() => {});
  }

  private async pages(): Promise<Page[]> {
    try {
      if (!this.browser?.isConnected()) {
        this.browser = await chromium.connectOverCDP(`http://127.0.0.1:${this.port}`);
        for (const context of this.browser.contexts()) context.setDefaultTimeout(PATIENCE);
      }
      return this.browser.contexts().flatMap((context) => context.pages());
    } catch {
      return [];
    }
  }
}

function pathOf(page: Page): string {
  return URL.canParse(page.url()) ? new URL(page.url()).pathname : '';
}
