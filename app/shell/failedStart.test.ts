/*
 * Starts the shell with small scripts in place of the browser and of gdbus, and checks the message
 * with which the start fails. Each test gets a fresh folder that serves the shell for data and
 * pages and also holds the scripts. What a script is told shows up in a file there or in the
 * error.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { createShell } from './index';

const reason = 'No usable sandbox! Please install the package <chromium-sandbox>';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'failed-start-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  onTestFinished(() => void vi.unstubAllEnvs());
  // The folder goes first, so that its gdbus is found before an installed one.
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  standIn('gdbus', `echo "$@" > '${folder}/said'`);
});

function standIn(name: string, script: string): string {
  writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return join(folder, name);
}

function start(browser: string): Promise<void> {
  const shell = createShell({
    ...{ name: 'Test', version: '1.0.0', dataFolder: folder, pagesFolder: folder, browser },
    origin: 'http://app.test.localhost',
  });
  return shell.application.whenReady();
}

it('says on the desktop why the browser opens no window, in its own words', async () => {
  vi.stubEnv('DISPLAY', ':65000');
  // Only the words after the log prefix of the second line may follow the colon in the message.
  const log = `echo 'chromium: 9: [: unexpected' >&2; echo '[7:7:1229/15.6:ERROR:zygote.cc:130] ${reason}' >&2`;
  const browser = standIn('chromium', `${log}; exit 1`);
  await expect(start(browser)).rejects.toThrow(`The browser can't be used: ${reason}`);
  expect(readFileSync(join(folder, 'said'), 'utf8')).toContain('install the package &#60;chromium');
});

it('has the browser use Wayland where that is all there is, whatever the session calls itself', async () => {
  vi.stubEnv('DISPLAY', '');
  vi.stubEnv('WAYLAND_DISPLAY', 'wayland-65000');
  vi.stubEnv('XDG_SESSION_TYPE', 'tty');
  const browser = standIn(
    'chromium',
    `for a; do case $a in --ozone*) echo $a >&2; esac; done; exit 1`,
  );
  await expect(start(browser)).rejects.toThrow('--ozone-platform=wayland');
});
