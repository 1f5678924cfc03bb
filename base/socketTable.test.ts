/*
 * A table of nothing but its head line leaves no sockets to search, so the owner is undefined and
 * not `NOBODY`.
 */
import { readFileSync } from 'node:fs';
import { expect, it, vi } from 'vitest';
import { ownerOfFarEnd } from './socketOwner';

vi.mock('node:fs', { spy: true });

it('takes a table without any socket for a system that does not tell', () => {
  vi.mocked(readFileSync).mockReturnValue('  sl  local_address rem_address   st\n');
  const here = { localAddress: '127.0.0.1', remoteAddress: '127.0.0.1' };
  expect(ownerOfFarEnd({ ...here, localPort: 8090, remotePort: 50_000 })).toBeUndefined();
});
