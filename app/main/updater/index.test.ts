/*
 * Checks when the installed version is taken for proven, and how a counted start is taken back.
 * The first two tests put an installation without a real folder in the place of the one that
 * `Installation.find` would answer, replace its `prove`, and drive the service through a bare
 * emitter instead of the main window's store. The last one works on a real folder and reads the
 * state file back.
 */
import { EventEmitter } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { logger } from '../common';
import { FakeShell } from '../testing/fakeShell';
import { createUpgradeService, Installation } from '.';

it.each([{ loaded: true }, { loaded: false, isAsked: true }])(
  'keeps a version that has let its user in, or asks for the second password: %o',
  async (userInfo) => {
    const prove = vi.spyOn(Installation.prototype, 'prove').mockResolvedValue();
    onTestFinished(() => prove.mockRestore());
    vi.spyOn(Installation, 'find').mockReturnValue(new Installation('/nowhere'));
    const renderStore = new EventEmitter();
    const { shell } = new FakeShell();
    createUpgradeService({ shell, openUpdateWindow: vi.fn(), uid: () => 1, renderStore });
    renderStore.emit('storeUpdated', { userInfo: { loaded: false } });
    // A user who is neither loaded nor asked says nothing about the version, so this first event
    // must not prove it.
    expect(prove).not.toHaveBeenCalled();
    renderStore.emit('storeUpdated', { userInfo });
    expect(prove).toHaveBeenCalled();
  },
);

it('only writes down that older versions could not be removed', async () => {
  const installation = new Installation('/nowhere');
  vi.spyOn(Installation, 'find').mockReturnValue(installation);
  vi.spyOn(installation, 'prove').mockRejectedValue(new Error('EBUSY'));
  const logged = vi.spyOn(logger, 'error');
  const renderStore = new EventEmitter();
  const { shell } = new FakeShell();
  createUpgradeService({ shell, openUpdateWindow: vi.fn(), uid: () => 1, renderStore });
  renderStore.emit('storeUpdated', { userInfo: { loaded: true } });
  // The rejection is handled only after `emit` has returned, so the log has to be waited for.
  await vi.waitFor(() => expect(logged).toHaveBeenCalledWith(expect.stringContaining('EBUSY')));
});

it('takes back only the start of a sign-in that was closed, however often it was shown, on a full disk too', () => {
  const folder = mkdtempSync(join(tmpdir(), 'installation-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'installation.json');
  writeFileSync(file, JSON.stringify({ current: '2', isProven: false, starts: 3, opener: 7 }));
  const installation = new Installation(folder);
  // A write through this link fails as on a full disk. Once it is gone, the calls together must
  // still bring 3 starts down to 2, not to 1 or 0.
  symlinkSync('/dev/full', `${file}.new`);
  installation.discountStart();
  rmSync(`${file}.new`);
  installation.discountStart();
  installation.discountStart();
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ starts: 2 });
});
