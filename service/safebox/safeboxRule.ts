import { resultCodes } from '@protocol';
import type { SpaceRule } from '../rights';
import type { SafeTokens } from './safeTokens';

/** Only uploads and moves go in while it is locked, and replace nothing. Nothing is recorded or kept. */
export function safeboxRule(tokens: SafeTokens): SpaceRule {
  return {
    allows({ caller, need, space }) {
      if (caller.uin !== space.owner) return false;
      const { wasAllowed, safeToken } = caller.proof;
      if (!wasAllowed) return tokens.holds(caller, safeToken);
      return need === 'add' || tokens.holdsAny(caller);
    },
    replacingNeeds: 'change',
    refusalCode: ({ caller, space }) =>
      caller.uin === space.owner ? resultCodes.safeTokenEnded : undefined,
  };
}
