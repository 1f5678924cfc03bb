/*
 * Takes files from visitors in two steps that share one `Deliveries`. `announce` reads the facts
 * of a file from the page's form and answers with an id; the pieces then come by PUT requests that
 * name this id and their offset. Both run inside `answerVisitor`, which turns a `Refusal` into a
 * status and message that the page's script acts on.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { resultCodes } from '@protocol';
import { answerJson, HttpError } from '../http/bodies';
import type { ServiceCore, ServicePart } from '../part';
import { Refusal } from '../refusal';
import type { Visit } from '../site/visit';
import { Deliveries, type FindDestination } from './deliveries';
import { LONGEST_SENDER } from './dropArea';
import { PIECE_SIZE } from './dropScript';

export { dropArea, dropPage } from './dropArea';

export interface DeliveryPart extends ServicePart {
  /** Answers the request by which a page with a `dropArea` announces a file. */
  announce(visit: Visit, find: FindDestination): Promise<void>;
}

/**
 * Files that anybody hands in on a page. The page announces one by a form and sends its bytes by
 * `PUT /piece/<id>?offset`. No answer tells anything of what the folder holds.
 */
export function startDeliveries(core: ServiceCore): DeliveryPart {
  const deliveries = new Deliveries(core);

  async function takePiece(request: IncomingMessage, url: URL, id: string): Promise<object> {
    const length = countOf(request.headers['content-length']);
    // Judged by the header, before any of the body is read: 4194304 bytes pass, one more gives
    // 413. A request without a declared length has already failed in `countOf`.
    if (length > PIECE_SIZE) throw new HttpError(413, 'The piece is too large');
    const offset = countOf(url.searchParams.get('offset'));
    try {
      await deliveries.receive(id, offset, length, request);
    } catch (error) {
      // When the visitor's connection has ended early, whatever `receive` threw is only a
      // consequence, so it becomes a plain 400.
      throw request.readableAborted ? new HttpError(400, 'The request broke off') : error;
    }
    return {};
  }

  return {
    announce: ({ response, form }, find) =>
      answerVisitor(response, async () => {
        // Trimmed before it is cut, so leading blanks use up none of the 32 characters. A name of
        // blanks only becomes empty and falls back to 匿名.
        const sender = (form.get('sender') ?? '').trim().slice(0, LONGEST_SENDER) || '匿名';
        const file = {
          name: form.get('name') ?? '',
          size: countOf(form.get('size')),
          modified: Number(form.get('modified')),
          sender,
        };
        return { id: await deliveries.begin(find, file) };
      }),

    roads: {
      'PUT /piece/*': (request, response, url, id) =>
        answerVisitor(response, () => takePiece(request, url, id)),
    },

    tidy: () => deliveries.dropForgotten(),
  };
}

async function answerVisitor(response: ServerResponse, work: () => Promise<object>): Promise<void> {
  try {
    answerJson(response, 200, await work());
  } catch (error) {
    // Anything but a `Refusal`, such as the errors of `takePiece`, goes on to the caller.
    if (!(error instanceof Refusal)) throw error;
    const { noSpaceLeft, ownerSpaceFull, teamSpaceFull } = resultCodes;
    const isFull = [noSpaceLeft, ownerSpaceFull, teamSpaceFull].some((code) => code === error.code);
    const msg = isFull ? '对方的空间不足' : error.message;
    // The script tries again only after a 503 or a broken connection, with pauses of 1, 2, 4 and 8
    // seconds. A 403 ends the upload at once and shows `msg` in the file's row.
    answerJson(response, error.code === resultCodes.inboxBusy ? 503 : 403, {
      ret: error.code,
      msg,
    });
  }
}

function countOf(text: string | null | undefined): number {
  // Fifteen digits stay below 2^53, so `Number` keeps them exact. An empty text, "-1", "1.5" and
  // "1e3" all give 400.
  if (!/^\d{1,15}$/.test(text ?? '')) throw new HttpError(400, 'A count of bytes is missing');
  return Number(text);
}
