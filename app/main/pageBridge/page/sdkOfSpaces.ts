/*
 * Gives each space its own pair of `disk` and `team`, both wrapped by `processed`.
 */
import type { SdkBridge, SpaceSdkBridge } from '@bridge';
import { keyOf } from '@protocol/commands';
import type { BridgeRoot } from '../bridgeFacts';
import { processed } from './processed';

/** Asks the main process once for each space. */
export function sdkOfSpaces(sdk: () => BridgeRoot['sdk']): SdkBridge['inSpace'] {
  const known = new Map<string, SpaceSdkBridge>();
  return (space) => {
    // Spaces with equal keys share one entry, so asking again returns the same object without a
    // remote call.
    const key = keyOf(space);
    if (!known.has(key)) {
      const { disk, team } = sdk().inSpace(space);
      known.set(key, { disk: processed(disk), team: processed(team) } as SpaceSdkBridge);
    }
    return known.get(key)!;
  };
}
