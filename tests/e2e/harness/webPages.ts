import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { freePort } from './freePort';
import type { TestDesktop } from './testDesktop';

const LONGEST_WAIT = 120_000;

/** Options for a service that goes by the name the client knows, as its frames and sign-ins need. */
export async function namedService(): Promise<{ port: number; address: string }> {
  const port = await freePort();
  return { port, address: `http://zyvo.localhost:${port}` };
}

/** A system's browser that only notes what a client with this environment has it open. */
export async function recordingBrowser({ dataFolder }: TestDesktop) {
  const [list, program] = [join(dataFolder, 'opened'), join(dataFolder, 'browser.sh')];
  await writeFile(list, '');
  await writeFile(program, `#!/bin/sh\necho "$1" >> "${list}"\n`, { mode: 0o755 });
  let taken = 0;
  return {
    // On a known desktop `xdg-open` asks that one, and the developer's own browser would open.
    environment: { BROWSER: program, DISPLAY: '', XDG_CURRENT_DESKTOP: 'X-Generic' },
    async nextAddress(): Promise<string> {
      const address = await found('an opened address', async () => {
        return (await readFile(list, 'utf8')).split('\n').slice(0, -1)[taken];
      });
      taken += 1;
      return address;
    },
  };
}

/** The small window over the main one that shows the service's page of that path. */
export function webWindow(main: Page, path: string): Promise<Page> {
  const shows = (page: Page) =>
    URL.canParse(page.url()) && new URL(page.url()).pathname.startsWith(path);
  return found(`a window with ${path}`, () => main.context().pages().find(shows));
}

async function found<Value>(what: string, look: () => Value | Promise<Value>) {
  for (const until = performance.now() + LONGEST_WAIT; performance.now() < until; await delay(50)) {
    const value = await look();
    if (value) return value;
  }
  throw new Error(`Expected ${what}, but none came`);
}
