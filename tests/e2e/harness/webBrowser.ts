import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { findBrowser } from '@shell/chromium/findBrowser';

/** The browser in which somebody uses the service's web pages. */
export interface WebBrowser {
  open(address: string): Promise<Page>;
  close(): Promise<void>;
}

/**
 * It hands links of the client's scheme to the system without a question when they stand on pages
 * of `trustedOrigin`, as after "always allow".
 */
export async function startWebBrowser(
  environment: NodeJS.ProcessEnv,
  trustedOrigin: string,
): Promise<WebBrowser> {
  const profile = await mkdtemp(join(tmpdir(), 'zyvo-browser-'));
  const allowed_origin_protocol_pairs = { [trustedOrigin]: { zyvo: true } };
  await mkdir(join(profile, 'Default'));
  await writeFile(
    join(profile, 'Default', 'Preferences'),
    JSON.stringify({ protocol_handler: { allowed_origin_protocol_pairs } }),
  );
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: process.env.ZYVO_BROWSER || findBrowser(process.env),
    headless: true,
    timeout: 120_000,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
    env: environment as Record<string, string>,
  });
  context.setDefaultTimeout(60_000);
  return {
    async open(address) {
      const page = await context.newPage();
      await page.goto(address);
      return page;
    },
    async close() {
      await context.close();
      await rm(profile, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
