/*
 * Answers the commands that a page's upload engine posts, told apart by the `cmd` of the address.
 * A file is announced first, for which the request must belong to a known account; its pieces then
 * go to `Slices` without that look-up. Bodies are read as forms within a limit set per command,
 * and the block list is cut down as text before the JSON is parsed. A `Refusal` becomes a code in
 * an ordinary 200 answer, while other errors go on to the caller.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { resultCodes, type ExtReqHead } from '@protocol';
import { answerJson, HttpError, parseJson, takeBody } from '@service/http/bodies';
import type { CommandRoad } from '@service/http/commandRoad';
import { browserCaller } from '@service/site/browserCaller';
import type { ServiceCore } from '@service/part';
import { Refusal } from '@service/refusal';
import type { RunCommand } from './announce';
import { readForm } from './formParts';
import type { Slices } from './slices';

/** Room for the block list of some 180 GB. */
const LONGEST_ANNOUNCEMENT = 32 * 1024 * 1024;
/**
 * Matched to the letter, as `JSON.stringify` writes it: with a space after the colon the list
 * isn't found and stays whole.
 */
const BLOCK_LIST = '"block_info_list":[';
/** Characters of a command beside that list: reading millions of values would hold everybody up. */
const LONGEST_COMMAND = 64 * 1024;
/**
 * For the whole form, so a piece of 512 KiB leaves room for its `json`.
 */
const LONGEST_PIECE = 1024 * 1024;
const LONGEST_PROBE = 64 * 1024 * 1024;

/** The commands of a page's upload engine: each a form with its `json`, and bytes as `upload`. */
export class SliceRoad {
  constructor(
    private readonly core: ServiceCore,
    private readonly commands: CommandRoad,
    private readonly slices: Slices,
  ) {}

  async handle(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    try {
      const RspMsg_body = await this.run(url.searchParams.get('cmd'), request);
      const rsp_header = { retcode: resultCodes.done, retmsg: '' };
      answerJson(response, 200, { rsp_header, rsp_body: { RspMsg_body } });
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      answerJson(response, 200, { rsp_header: { retcode: error.code, retmsg: error.message } });
    }
  }

  private async run(command: string | null, request: IncomingMessage): Promise<object> {
    if (command === '247163') return {};
    if (request.method !== 'POST') throw new HttpError(405, 'Only POST is understood here');
    if (command === '247120') return { 'zyvo.PreUploadMsgRsp_body': await this.preUpload(request) };
    if (command === '247121') {
      const { body, bytes } = await readCommand(request, 'UploadPiece', LONGEST_PIECE);
      return { 'zyvo.UploadPieceMsgRsp_body': await this.slices.uploadPiece(body, bytes) };
    }
    if (command !== '247123') throw new Refusal(resultCodes.unknownCommand);
    await takeBody(request, LONGEST_PROBE, () => {});
    return { 'zyvo.SpeedTestMsgRsp_body': {} };
  }

  private async preUpload(request: IncomingMessage): Promise<object> {
    // Settled before the body is read, so a signed-out page is refused without up to 32 MiB being
    // taken in.
    const caller = browserCaller(this.core, request);
    const account = caller && this.core.store.accounts.byUin(caller.uin);
    if (!account) throw new Refusal(resultCodes.pageSignInEnded);
    const { head, body, bytes } = await readCommand(request, 'PreUpload', LONGEST_ANNOUNCEMENT);
    const run: RunCommand = (name, message) =>
      this.commands.runFor(request, { account, ...caller }, name, message);
    return this.slices.preUpload({ uin: account.uin, run, head }, body, bytes);
  }
}

async function readCommand(request: IncomingMessage, name: string, most: number) {
  const part = await readForm(request, most);
  const json = withoutEarlierBlocks(part('json').toString());
  // Counted after the cut, so a long block list alone doesn't fail a command.
  if (json.length > LONGEST_COMMAND) throw new Refusal(resultCodes.badRequest);
  // Broken JSON and a missing `req_body` both throw in here and end as the same refusal; a missing
  // command body counts as empty.
  try {
    const { req_body } = parseJson(json) as {
      req_body: { ReqMsg_body: { ext_req_head?: ExtReqHead } & Record<string, object | undefined> };
    };
    const { ext_req_head: head, [`zyvo.${name}MsgReq_body`]: body } = req_body.ReqMsg_body;
    return { head, body: body ?? {}, bytes: part('upload') };
  } catch {
    throw new Refusal(resultCodes.badRequest);
  }
}

/** Only the last block of a file's list is of use: its digest is the whole file's. */
function withoutEarlierBlocks(json: string): string {
  // `[{a},{b},{c}]` becomes `[{c}]`. Without a list `indexOf` gives -1, so `start` falls below the
  // marker's length; with an empty list the last `{` lies before `start`. Both leave the text as
  // it is. The first `]` is taken for the list's end, so blocks must be flat and hold no `]`.
  const start = json.indexOf(BLOCK_LIST) + BLOCK_LIST.length;
  const last = json.lastIndexOf('{', json.indexOf(']', start));
  return start < BLOCK_LIST.length || last < start ? json : json.slice(0, start) + json.slice(last);
}
