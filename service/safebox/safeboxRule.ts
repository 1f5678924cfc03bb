import { resultCodes } from '@protocol';
import type { SpaceRule } from '../rights';
import type { SafeTokens } from './safeTokens';

/**
 * Only uploads and moves go in while it is locked, and replace nothing. Nothing is recorded or kept.
 * Addresses end when the user has gone. A download that goes on asks for a new one every few minutes.
 */
export function safeboxRule(tokens: SafeTokens): SpaceRule {
  return {
    allows({ caller, need, space }) {
      if (caller.uin !== space.owner) return false;
      const { wasAllowed, allowedAt, safeToken } = caller.proof;
      if (!wasAllowed) return tokens.holds(caller, safeToken);
      if (need === 'add' || tokens.isUserThere(caller)) return true;
      return allowedAt !== undefined && tokens.hasHeldSince(caller, allowedAt);
    },
    replacingNeeds: 'change',
    refusalCode: ({ caller, space }) =>
      caller.uin === space.owner ? resultCodes.safeTokenEnded : undefined,
  };
}
