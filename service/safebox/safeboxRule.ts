import { resultCodes } from '@protocol';
import type { SpaceRule } from '../rights';
import type { SafeTokens } from './safeTokens';

/** Its owner may always put things in; all else wants a token. Nothing is recorded or kept. */
export function safeboxRule(tokens: SafeTokens): SpaceRule {
  return {
    allows({ caller, need, space }) {
      if (caller.uin !== space.owner) return false;
      if (need === 'add') return true;
      const { wasAllowed, safeToken } = caller.proof;
      return wasAllowed ? tokens.holdsAny(caller) : tokens.holds(caller, safeToken);
    },
    refusalCode: ({ caller, space }) =>
      caller.uin === space.owner ? resultCodes.safeTokenEnded : undefined,
  };
}
