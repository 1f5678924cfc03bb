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

it("tells a private address to the user's browser alone, and doesn't end before that has come", async () => {
  const folder = await mkdtemp(join(tmpdir(), 'opener-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  onTestFinished(() => void vi.unstubAllEnvs());
  await writeFile(join(folder, 'xdg-open'), '#!/bin/sh\necho "$1" > "$0.asked"\n', { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);

  const address = 'http://service.example/jump?key=secret';
  await new DesktopSystem().openExternal(address, true);
  const asked = (await readFile(join(folder, 'xdg-open.asked'), 'utf8')).trim();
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
  vi.mocked(isOfAnotherUser).mockReturnValueOnce(true);
  expect(await follow()).toBe('cut off');
  expect(exitSurely).not.toHaveBeenCalled();
  // Nor does it wait where the desktop has gone.
  start().browserEnded(Promise.resolve(false));
  await vi.waitFor(() => expect(exitSurely).toHaveBeenCalledOnce());
  expect([await follow(), await follow()]).toEqual([address, address]);
  await vi.waitFor(() => expect(exitSurely).toHaveBeenCalledTimes(2));
});
