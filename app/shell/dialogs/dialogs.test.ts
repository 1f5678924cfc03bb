import { expect, it, vi } from 'vitest';
import type { ShellWindow } from '../api';
import { PageDialogs } from './dialogs';
import { listFolder } from './folderListing';

vi.mock('./folderListing', () => ({ listFolder: vi.fn() }));

it('stays in the folder that was opened last, when one before it takes longer to list', async () => {
  const listings = new Map<string, () => void>();
  vi.mocked(listFolder).mockImplementation(
    (path) =>
      new Promise((resolve) =>
        listings.set(path, () => resolve({ path, parents: [], entries: [] })),
      ),
  );
  const shown: unknown[] = [];
  const window = {
    send: (_channel: string, listing: unknown) => shown.push(listing),
    once: () => {},
    loadPage: () => Promise.resolve(),
  } as unknown as ShellWindow;
  let hear!: (channel: string, argument: unknown) => void;
  void new PageDialogs({
    name: 'Zyvo',
    openWindow: () => window,
    servePage: () => ({ path: '/', remove: () => {} }),
    listen: (_window, listener) => {
      hear = listener;
      return () => {};
    },
    getPath: () => '/home',
    canBeAnswered: true,
    log: () => {},
  }).showOpenDialog({ kind: 'file' });
  for (const path of ['/slow', '/quick']) hear('shell:list', path);
  for (const path of ['/quick', '/slow']) listings.get(path)!();
  await new Promise(setImmediate);
  expect(shown).toEqual([{ path: '/quick', parents: [], entries: [] }]);
});
