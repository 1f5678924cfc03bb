import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { createShell } from './index';

const reason = 'No usable sandbox! Please install the package <chromium-sandbox>';

it('says on the desktop why the browser opens no window, in its own words', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'failed-start-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  onTestFinished(() => void vi.unstubAllEnvs());
  const standIn = (name: string, script: string): string => {
    writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
    return join(folder, name);
  };
  const browser = standIn('chromium', `echo '${reason}' >&2; exit 1`);
  standIn('gdbus', `echo "$@" > '${folder}/said'`);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  vi.stubEnv('DISPLAY', ':65000');

  const shell = createShell({
    ...{ name: 'Test', version: '1.0.0', dataFolder: folder, pagesFolder: folder, browser },
    origin: 'http://app.test.localhost',
  });
  await expect(shell.application.whenReady()).rejects.toThrow(reason);
  expect(readFileSync(join(folder, 'said'), 'utf8')).toContain('install the package &#60;chromium');
});
