import { resultCodes, type CommandName, type ExtReqHead } from '@protocol';
import { Refusal } from '../refusal';
import { teamOfHead } from './access';
import { accountCommands } from './account';
import type { CommandContext } from './command';
import { independentPasswordCommands } from './independentPassword';

/** Belongs to the account itself, also where the request names a team. */
const alwaysOwn = /^(Note|SafeBox|ShareDir|Od|ZyvoInbox|LibNewPage)|RecentFeed/;

/** A frozen account can still sign in, learn where it stands and work in its teams. */
export function refuseFrozenAccount(
  { store, account }: Pick<CommandContext, 'store' | 'account'>,
  name: CommandName,
  head: ExtReqHead,
): void {
  const isOfAccount = name in accountCommands || name in independentPasswordCommands;
  const isInTeam = Boolean(store.teams.member(teamOfHead(head) ?? 0, account.uin));
  const isOfTeam = name.startsWith('ZyvoTeam') || (isInTeam && !alwaysOwn.test(name));
  if (!isOfAccount && !isOfTeam && store.accountStates.isFrozen(account.uin)) {
    throw new Refusal(resultCodes.accountRestricted);
  }
}
