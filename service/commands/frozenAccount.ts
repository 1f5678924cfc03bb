import { resultCodes, type CommandName, type ExtReqHead } from '@protocol';
import { Refusal } from '../refusal';
import { accountCommands } from './account';
import type { CommandContext } from './command';
import { independentPasswordCommands } from './independentPassword';

/** A frozen account can still sign in, learn where it stands and work in teams. */
export function refuseFrozenAccount(
  { store, account }: Pick<CommandContext, 'store' | 'account'>,
  name: CommandName,
  head: ExtReqHead,
): void {
  const isOfAccount = name in accountCommands || name in independentPasswordCommands;
  const isOfTeam = name.startsWith('ZyvoTeam') || Boolean(head.zyvo_team_info?.team_uin);
  if (!isOfAccount && !isOfTeam && store.accountStates.isFrozen(account.uin)) {
    throw new Refusal(resultCodes.accountRestricted);
  }
}
