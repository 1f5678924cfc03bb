import type { IncomingMessage, ServerResponse } from 'node:http';
import { resultCodes } from '@protocol';
import { answerJson, HttpError } from '../http/bodies';
import type { ServiceCore, ServicePart } from '../part';
import { Refusal } from '../refusal';
import { serveRoutes } from '../site/visit';
import { inboxCommands } from './commands';
import { Deliveries } from './deliveries';
import { LONGEST_SENDER, showInboxPage } from './inboxPage';
import { PIECE_SIZE } from './pageScript';

const PIECES = '/inbox/piece/';

/**
 * Collecting folders. Their page announces a file by `POST /inbox/<key>` and sends its bytes by
 * `PUT /inbox/piece/<id>?offset`. No answer tells anything of what the folder holds.
 */
export function startInboxes(core: ServiceCore): ServicePart {
  const deliveries = new Deliveries(core);
  const pages = serveRoutes(core, {
    'GET /inbox/*': showInboxPage,
    'POST /inbox/*': ({ response, key, form }) =>
      answerVisitor(response, async () => {
        const sender = (form.get('sender') ?? '').trim().slice(0, LONGEST_SENDER) || '匿名';
        const file = { name: form.get('name') ?? '', size: countOf(form.get('size')), sender };
        return { id: await deliveries.begin(key, file) };
      }),
  });

  async function takePiece(request: IncomingMessage, url: URL): Promise<object> {
    const length = countOf(request.headers['content-length']);
    if (length > PIECE_SIZE) throw new HttpError(413, 'The piece is too large');
    const offset = countOf(url.searchParams.get('offset'));
    try {
      await deliveries.receive(url.pathname.slice(PIECES.length), offset, length, request);
    } catch (error) {
      throw request.readableAborted ? new HttpError(400, 'The request broke off') : error;
    }
    return {};
  }

  return {
    commands: inboxCommands,
    async handle(request, response, url) {
      const isPiece = request.method === 'PUT' && url.pathname.startsWith(PIECES);
      if (!isPiece) return pages.handle!(request, response, url);
      await answerVisitor(response, () => takePiece(request, url));
      return true;
    },
    tidy: () => deliveries.dropForgotten(),
  };
}

async function answerVisitor(response: ServerResponse, work: () => Promise<object>): Promise<void> {
  try {
    answerJson(response, 200, await work());
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    const msg = error.code === resultCodes.noSpaceLeft ? '对方的空间不足' : error.message;
    answerJson(response, 403, { ret: error.code, msg });
  }
}

function countOf(text: string | null | undefined): number {
  if (!/^\d{1,15}$/.test(text ?? '')) throw new HttpError(400, 'A count of bytes is missing');
  return Number(text);
}
