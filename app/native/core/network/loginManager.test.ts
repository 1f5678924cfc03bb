/*
 * Tests how `LoginManager` recovers when the service has ended the session and refuses the
 * tickets. `signedInBefore` signs in through a mocked `open`, and the tests let it refuse while
 * fresh tickets come at different moments.
 */
import { expect, it, vi } from 'vitest';
import { resultCodes, type LoginInfoItem } from '@protocol';
import { CommandFailure, coreCodes } from '../coreCodes';
import { LoginManager } from './loginManager';

/**
 * The numbers that `loginManager.ts` has in `keys`; `session` is its `accessToken`.
 */
const [uin, st, stkey, session] = [2, 23, 27, 39];
const refusal = new CommandFailure(resultCodes.wrongTicket);

/** Signed in with tickets that open no session any more. */
async function signedInBefore() {
  const opened = { loginType: 6, info: { [session]: 'first' } };
  const open = vi.fn(async (_type: number, _info: LoginInfoItem[]) => opened);
  const relogin = vi.fn();
  const manager = new LoginManager(open);
  const info = { [uin]: '1', [st]: 'old', [stkey]: 'old' };
  await new Promise<void>((done) =>
    manager.loginMap(info, () => done(), vi.fn(), relogin, vi.fn()),
  );
  const setFresh = () => {
    // Set before the tickets, since setting those starts a renewal.
    open.mockResolvedValue({ loginType: 6, info: { [session]: 'second' } });
    for (const type of [st, stkey]) manager.setLoginInfoByType(type, 'fresh');
  };
  return { manager, open, relogin, setFresh };
}

it('goes on with fresh tickets that come while old ones are refused, and asks for no others', async () => {
  const { manager, open, relogin, setFresh } = await signedInBefore();
  let refuse = () => {};
  // Leaves the opening pending until `refuse` is called. `openSession_` then finds another `st`
  // than the one it tried and opens again without calling `relogin`.
  open.mockReturnValueOnce(new Promise((_, reject) => (refuse = () => reject(refusal))));
  const renewed = manager.renewEnded('first');
  setFresh();
  refuse();
  await renewed;
  expect(manager.session?.ticket).toBe('second');
  expect(relogin).not.toHaveBeenCalled();
});

it('fails the commands that wait for tickets which will not come, and tries again for later ones', async () => {
  const { manager, open, relogin, setFresh } = await signedInBefore();
  open.mockRejectedValue(refusal);
  // Works for one call, so the second recovery gets fresh tickets from the `setFresh` below.
  relogin.mockImplementationOnce(() => manager.stopAwaitingTickets());
  await expect(manager.renewEnded('first')).rejects.toMatchObject({
    code: coreCodes.noFreshTickets,
  });
  relogin.mockImplementationOnce(setFresh);
  await manager.renewEnded('first');
  expect(manager.session?.ticket).toBe('second');
});
