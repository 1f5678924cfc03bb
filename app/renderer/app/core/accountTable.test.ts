// @vitest-environment happy-dom
import 'fake-indexeddb/auto';
import { expect, it, vi } from 'vitest';
import { accountTable } from './accountTable';
import { startTestWindow } from './testWindow';

it('keeps rows again once the disk on which it could not be opened has room', async () => {
  startTestWindow({});
  const use = accountTable<{ id: string }>('drafts', 'texts', 'id');
  const keep = () => use((table) => table.put({ id: 'one' }));
  vi.spyOn(indexedDB, 'open').mockImplementationOnce(() => {
    throw new DOMException('full disk', 'QuotaExceededError');
  });
  expect(await keep()).toBeUndefined();
  expect(await keep()).toBe('one');
});
