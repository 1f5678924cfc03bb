/*
 * Puts small shell scripts at the front of PATH, in place of the desktop programs that
 * DesktopSystem starts, and reads the addresses they note down. The mocked modules let one test
 * see when the process would end without ending it, and make a request look like another user's.
 * The XFCE tests play a helper that fails late or doesn't exist.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { exitSurely } from '@base/exitSurely';
import { isOfAnotherUser } from '@base/socketOwner';
import { DesktopApplication, type ApplicationSurroundings } from './application/application';
import type { ShellOptions } from './api';
import { DesktopSystem } from './system';

vi.mock('@base/exitSurely', () => ({ exitSurely: vi.fn() }));
vi.mock('@base/socketOwner', () => ({ isOfAnotherUser: vi.fn(() => false) }));

/** A program that notes the address that it is asked to show, and then does what it is told here. */
async function standIn(program: string, then = '') {
  const folder = await mkdtemp(join(tmpdir(), 'opener-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  onTestFinished(() => void vi.unstubAllEnvs());
  // Notes only words containing `:/`, so options are passed over; the note lies beside the script
  // under its own name.
  const note = 'for word; do case "$word" in *:/*) echo "$word" > "$0.asked"; esac; done';
  await writeFile(join(folder, program), `#!/bin/sh\n${note}\n${then}\n`, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  const asked = async () => (await readFile(join(folder, `${program}.asked`), 'utf8')).trim();
  return { folder, asked };
}

it('shows one file in its folder, also where names have commas', async () => {
  const { asked } = await standIn('dbus-send');
  new DesktopSystem().showItemInFolder('/Trips, 2026/a,b.txt');
  await vi.waitFor(async () =>
    expect(await asked()).toBe('array:string:file:///Trips%2C%202026/a%2Cb.txt'),
  );
});

it("tells a private address to the user's browser alone, and doesn't end before that has come", async () => {
  const { folder, ...opener } = await standIn('xdg-open');
  vi.stubEnv('XDG_CURRENT_DESKTOP', '');
  const address = 'http://service.example/jump?key=secret';
  await new DesktopSystem().openExternal(address, true);
  const asked = await opener.asked();
  expect(asked).not.toContain('secret');
  const surroundings = {
    closeBrowser: async () => {},
    closeWindows: () => {},
    hasWindows: () => false,
  } as ApplicationSurroundings;
  const start = () => new DesktopApplication({ dataFolder: folder } as ShellOptions, surroundings);
  start().exit();
  const follow = () =>
    fetch(asked, { redirect: 'manual' }).then(
      ({ headers }) => headers.get('location'),
      () => 'cut off',
    );
  // For one request the caller counts as another user. It is cut off and doesn't count as the
  // browser's arrival, so the exit keeps waiting.
  vi.mocked(isOfAnotherUser).mockReturnValueOnce(true);
  expect(await follow()).toBe('cut off');
  expect(exitSurely).not.toHaveBeenCalled();
  // Nor does it wait where the desktop has gone.
  start().browserEnded(Promise.resolve(false));
  await vi.waitFor(() => expect(exitSurely).toHaveBeenCalledOnce());
  // Once the address has been fetched, the first application may end too, which makes the second
  // call of exitSurely.
  expect([await follow(), await follow()]).toEqual([address, address]);
  await vi.waitFor(() => expect(exitSurely).toHaveBeenCalledTimes(2));
});

const waitForUser = 'until [ -e "$0.closed" ]; do sleep 0.02; done';

it.each([
  ['its user has closed the error', `${waitForUser}; exit 1`],
  ['its user has chosen no browser', `[ "$1" = --query ] && exit 1; ${waitForUser}`],
])('knows that XFCE has opened nothing when %s', async (_, helper) => {
  // Only setTimeout is faked, so the helper runs in real time.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await standIn('xdg-open');
  const { folder } = await standIn('xfce4-mime-helper', helper);
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'XFCE');
  const opened = new DesktopSystem().openExternal('http://page.example/');
  const failed = expect(opened).rejects.toThrow('xfce4-mime-helper');
  // A minute is far beyond the five seconds after which other programs count as working, but
  // within the five minutes granted to this helper.
  vi.advanceTimersByTime(60_000);
  await writeFile(join(folder, 'xfce4-mime-helper.closed'), '');
  await failed;
});

it('opens pages on an XFCE that has no such program', async () => {
  const { folder, asked } = await standIn('xdg-open');
  // PATH is now this folder alone, so the helper can't be found and the address goes to xdg-open.
  vi.stubEnv('PATH', folder);
  vi.stubEnv('XDG_CURRENT_DESKTOP', 'XFCE');
  await new DesktopSystem().openExternal('http://page.example/');
  expect(await asked()).toBe('http://page.example/');
});
