/*
 * Registers a scheme in a throwaway data folder and asks `gio` which program the desktop would
 * open for it.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { registerScheme } from './schemeHandler';

it('is offered by the desktop for addresses of its scheme, and is the first choice', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'scheme-'));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  });
  vi.stubEnv('XDG_DATA_HOME', folder);
  vi.stubEnv('XDG_CONFIG_HOME', folder);
  // The pattern below matches the untranslated words of `gio`.
  vi.stubEnv('LC_ALL', 'C');
  expect(registerScheme('opened', 'A client', ['/bin/true'])).toBe(true);
  const known = () =>
    execFileSync('gio', ['mime', 'x-scheme-handler/opened'], { encoding: 'utf8' });
  // Polled, because `registerScheme` returns before the programs that it starts have finished.
  await expect
    .poll(known, { timeout: 10_000 })
    .toMatch(/^Default .*: a-client-opened.desktop\nRegistered .*\n\ta-client-opened.desktop/);
});
