import { expect, it, vi } from 'vitest';
import { AccountRefusal, ServiceUnreachable, type AccountService } from './accountService';
import type { Session } from './records';
import { TicketKeeper } from './ticketKeeper';

const secondsFromNow = (seconds: number) => Date.now() / 1000 + seconds;

it('replaces tickets before they end, goes on after a failure, and stops when refused', async () => {
  const session = { st: 'old', expires: secondsFromNow(0.4) } as Session;
  const fresh = { st: 'new', expires: secondsFromNow(0.8) } as Session;
  const refresh = vi
    .fn<AccountService['refresh']>()
    .mockRejectedValueOnce(new ServiceUnreachable())
    .mockResolvedValueOnce(fresh)
    .mockRejectedValue(new AccountRefusal());
  const listener = { onFresh: vi.fn(), onRefused: vi.fn() };
  const keeper = new TicketKeeper({ refresh } as unknown as AccountService, listener, 10);
  keeper.keep(session);
  await vi.waitFor(() => expect(listener.onFresh).toHaveBeenCalledWith(fresh));
  expect(secondsFromNow(0)).toBeLessThan(session.expires);
  await vi.waitFor(() => expect(listener.onRefused).toHaveBeenCalledOnce());
  expect(keeper.session).toBeUndefined();
  expect(refresh).toHaveBeenCalledTimes(3);
});
