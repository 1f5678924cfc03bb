import { resultCodes, type ExtReqHead } from '@protocol';
import type { ServicePart } from '../part';
import { Refusal } from '../refusal';
import { teamOfHead } from './access';
import type { CommandContext } from './command';

/** A frozen account can still sign in, learn where it stands and work in its teams. */
export function refuseFrozenAccount(
  { store, account }: Pick<CommandContext, 'store' | 'account'>,
  whenFrozen: ServicePart['whenFrozen'],
  head: ExtReqHead,
): void {
  const isInTeam = () => Boolean(store.teams.member(teamOfHead(head) ?? 0, account.uin));
  const isOpen = whenFrozen ? whenFrozen === 'open' : isInTeam();
  if (!isOpen && store.accountStates.isFrozen(account.uin)) {
    throw new Refusal(resultCodes.accountRestricted);
  }
}
