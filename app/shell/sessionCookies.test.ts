/*
 * Runs a shell twice on one data folder and one display, to show that a cookie set without an
 * expiry in the first run is absent from the second. Between the runs the stored preferences are
 * edited, so that the second start finds the mark of a browser that crashed.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startDisplay } from '@tests/e2e/harness/display';
import { openTestShell } from './testing';

test('cookies without an end go with the browser, also when it was killed', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'shell-'));
  const display = await startDisplay();
  onTestFinished(() => {
    display.close();
    rmSync(dataFolder, { recursive: true, force: true, maxRetries: 10 });
  });
  const evaluate = async (script: string): Promise<unknown> => {
    const { shell, close } = await openTestShell({ dataFolder }, display.name);
    const window = shell.createWindow({ preload: '' });
    await window.loadPage('plain/index.html');
    const result = await window.evaluate(script);
    await close();
    return result;
  };

  expect(await evaluate(`document.cookie = 'proof=1'`)).toBe('proof=1');
  const file = join(dataFolder, 'browser/Default/Preferences');
  const preferences = JSON.parse(readFileSync(file, 'utf8')) as { profile: object };
  // Only `exit_type` changes; the rest of the profile is carried over, because the write below
  // replaces the whole file.
  const profile = { ...preferences.profile, exit_type: 'Crashed' };
  writeFileSync(file, JSON.stringify({ ...preferences, profile }));
  expect(await evaluate('document.cookie')).toBe('');
});
