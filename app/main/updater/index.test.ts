import { EventEmitter } from 'node:events';
import { expect, it, vi } from 'vitest';
import { logger } from '../common';
import { FakeShell } from '../testing/fakeShell';
import { createUpgradeService, Installation } from '.';

it('only writes down that older versions could not be removed', async () => {
  const installation = new Installation('/nowhere');
  vi.spyOn(Installation, 'find').mockReturnValue(installation);
  vi.spyOn(installation, 'prove').mockRejectedValue(new Error('EBUSY'));
  const logged = vi.spyOn(logger, 'error');
  const renderStore = new EventEmitter();
  const { shell } = new FakeShell();
  createUpgradeService({ shell, openUpdateWindow: vi.fn(), uid: () => 1, renderStore });
  renderStore.emit('storeUpdated', { userInfo: { loaded: true } });
  await vi.waitFor(() => expect(logged).toHaveBeenCalledWith(expect.stringContaining('EBUSY')));
});
