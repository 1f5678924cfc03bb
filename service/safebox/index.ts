/**
 * A `SpaceRule` and the ordinary commands behind a token. Tokens live in memory and belong to one session;
 * every guess at password or answers counts against the day's ten before it is judged. Without a token only
 * uploads and moves go in.
 */
import { join } from 'node:path';
import { resultCodes } from '@protocol';
import { withoutToken } from '../commands/access';
import { joinCommands } from '../commands/command';
import type { ServiceCore, ServicePart } from '../part';
import { Refusal } from '../refusal';
import { itemCommands } from './itemCommands';
import { passwordCommands } from './passwordCommands';
import { Recovery } from './recovery';
import { Safeboxes } from './safeboxes';
import { safeboxRule } from './safeboxRule';
import { SafeKeys } from './safeKeys';
import { SafeTokens } from './safeTokens';

/** A space of each user's behind a second password. `roads` give the addresses of contents. */
export function startSafebox(core: ServiceCore, roads: ServicePart[]): ServicePart {
  const now = () => core.now();
  const safeboxes = new Safeboxes(core.store);
  const safeKeys = new SafeKeys(join(core.dataFolder, 'safebox.key'));
  const tokens = new SafeTokens(now);
  const recovery = new Recovery(core);

  core.rights.define('safebox', safeboxRule(tokens));
  core.search.safebox = (context) => {
    const { space } = safeboxes.require(context.caller.uin);
    if (!tokens.isUserThere(context.caller)) throw new Refusal(resultCodes.safeTokenEnded);
    return { space, context: withoutToken(context) };
  };

  const items = itemCommands(safeboxes, tokens, joinCommands(roads.map((road) => road.commands)));
  return {
    whenFrozen: 'closed',
    commands: items.commands,
    slowCommands: {
      ...items.slowCommands,
      ...passwordCommands({ safeboxes, safeKeys, tokens, recovery }),
    },
    roads: {
      /** A browser that asks here forgets the pictures it has kept, some of which are secret now. */
      '/forget_pictures'(_request, response) {
        const headers = { 'clear-site-data': '"cache"', 'cache-control': 'no-store' };
        response.writeHead(204, headers).end();
      },
    },
    close: () => safeKeys.close(),
  };
}
