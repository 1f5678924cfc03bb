/*
 * Builds a real shell for tests with a temporary data folder, a free debugging port and the local
 * test pages, waits until its application is ready, and returns it with a function that ends it. A
 * test has to call that function, or the application goes on and the folder stays behind.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { vi } from 'vitest';
import type { Proxy } from '@base/http';
import { freePort } from '@tests/e2e/harness/freePort';
import { createShell, type Shell, type ShellOptions } from './index';

// The process outlives the shells of its tests, whoever watches over its end.
vi.mock('@base/exitSurely', () => ({ exitSurely: (code: number) => process.exit(code) }));

export interface TestShell {
  shell: Shell;
  dataFolder: string;
  debugPort: number;
  close: () => Promise<void>;
}

/** A shell with the test pages and a folder of its own; without a display unless one is named. */
export async function openTestShell(
  options: Partial<ShellOptions> = {},
  display?: string,
  proxy?: Proxy,
): Promise<TestShell> {
  // The display of the machine that runs the tests must not leak in, so the variables are cleared
  // first and only a display passed in is set.
  delete process.env.DISPLAY;
  if (display) process.env.DISPLAY = display;
  delete process.env.WAYLAND_DISPLAY;
  const dataFolder = mkdtempSync(join(tmpdir(), 'shell-'));
  const debugPort = await freePort();
  const shell = createShell({
    name: 'Test',
    version: '1.0.0',
    dataFolder,
    debugPort,
    pagesFolder: fileURLToPath(new URL('test/pages', import.meta.url)),
    origin: 'http://app.test.localhost',
    ...options,
  });
  shell.application.on('window-all-closed', () => {});
  shell.setProxy(proxy);
  await shell.application.whenReady();
  return {
    shell,
    dataFolder,
    debugPort,
    close: async () => {
      // The spy has to be in place before the application exits: it turns the call that would end
      // the test process into the end of this wait.
      const ended = new Promise((resolve) =>
        vi.spyOn(process, 'exit').mockImplementation(resolve as never),
      );
      shell.application.exit();
      await ended;
      vi.mocked(process.exit).mockRestore();
      // Files may still be busy for a moment after the exit, so the removal is tried again.
      rmSync(dataFolder, { recursive: true, force: true, maxRetries: 10 });
    },
  };
}
