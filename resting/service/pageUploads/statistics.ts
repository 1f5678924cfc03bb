/*
 * Logs what a page reports of a transfer, once the request proves to come from a signed-in
 * account; the body isn't read before that.
 */
import type { IncomingMessage } from 'node:http';
import { HttpError, parseJson, readBody } from '@service/http/bodies';
import { browserAccount } from '@service/site/webSignIn';
import type { ServiceCore } from '@service/part';

const LONGEST_REPORT = 16 * 1024;

/** Notes a signed-in page's record of a transfer in the log: its figures, never a name. */
export async function noteStatistics(core: ServiceCore, request: IncomingMessage): Promise<void> {
  if (!browserAccount(core, request)) throw new HttpError(403, 'Nobody is signed in');
  const record = recordOf(await readBody(request, LONGEST_REPORT));
  // Whatever the page sent becomes a number, so no text of its own reaches the log; a missing
  // figure shows as NaN.
  const figure = (name: string) => Number(record[name]);
  core.log(
    `A page reports action ${figure('t_action')}, code ${figure('t_err_code')}: ` +
      `${figure('t_total_size')} bytes in ${figure('t_total_delay')} ms`,
  );
}

function recordOf(body: Buffer): Record<string, unknown> {
  try {
    // An empty `data` list gives an empty record, while a missing one throws and is answered with
    // 400.
    return { ...(parseJson(body.toString()) as { data: object[] }).data[0] };
  } catch {
    throw new HttpError(400, 'The report cannot be read');
  }
}
