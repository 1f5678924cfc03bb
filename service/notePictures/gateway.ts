import type { IncomingMessage } from 'node:http';
import { HttpError, readBody } from '../http/bodies';
import type { Asker } from '../asker';
import { FairTurns } from '../fairTurns';
import type { Outside } from '../outside';
import { LARGEST_PICTURE } from './pictureType';

const LONGEST_FETCH = 30_000;
const turns = new FairTurns(32);

/** The content at an address that is written without its scheme: over https where the host speaks it. */
export function fetchThroughGateway(
  outside: Outside,
  asker: Asker,
  address: string,
): Promise<Buffer> {
  return turns.run(asker, () => fetchPicture(outside, address));
}

async function fetchPicture(outside: Outside, address: string): Promise<Buffer> {
  const request = { signal: AbortSignal.timeout(LONGEST_FETCH), headers: { accept: 'image/*' } };
  let response: IncomingMessage | undefined;
  try {
    ({ response } = await outside
      .get(`https://${address}`, request)
      .catch(() => outside.get(`http://${address}`, request)));
    if (response.statusCode !== 200) throw new Error(`The host answers ${response.statusCode}`);
    return await readBody(response, LARGEST_PICTURE);
  } catch {
    // One answer for all failures: nobody learns here what lies in the service's own network.
    throw new HttpError(502, 'The picture cannot be fetched');
  } finally {
    response?.destroy();
  }
}
