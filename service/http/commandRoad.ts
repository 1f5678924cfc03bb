import type { IncomingMessage, ServerResponse } from 'node:http';
import { commandName, encodeAnswer, resultCodes, type CommandName } from '@protocol';
import type { CommandTable } from '../commands';
import { readRequest } from '../commands/readRequest';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import type { Proof } from '../rights';
import type { Account } from '../store/accounts';
import { answer, HttpError, readBody } from './bodies';
import { networkOf } from './networkOf';
import { ownProof } from './ownProof';

const LONGEST_BODY = 32 * 1024 * 1024;
/** Milliseconds: it came along with its head. */
const QUICK_BODY = 100;
const LONGEST_BODY_WITHOUT_SESSION = 64 * 1024;
/** Long enough that no two requests have the same. */
const REQUEST_ID = /^[\w-]{16,64}$/;

/**
 * `POST /command/<number>`: one command, with `MsgBody` bytes both ways. `Authorization: Ticket <uin> <session
 * ticket>` names the session; `RelqLogin` opens it and needs none. `X-Ret` of the answer holds the result code: 0,
 * or the failure's with its text, URI-encoded, in `X-Ret-Msg`. HTTP itself answers 200 whenever the command was
 * understood.
 */
export class CommandRoad {
  constructor(
    private readonly core: ServiceCore,
    private readonly commands: CommandTable,
  ) {}

  async handle(number: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.method !== 'POST') throw new HttpError(405, 'Only POST is understood here');
    const name = commandName(Number(number));
    try {
      if (!name) throw new Refusal(resultCodes.unknownCommand);
      const bytes = await this.run(name, request);
      reply(response, resultCodes.done, '', bytes);
    } catch (error) {
      if (error instanceof HttpError) throw error;
      const refusal = error instanceof Refusal ? error : new Refusal(resultCodes.serviceFault);
      if (refusal !== error) this.core.log(`${name} failed: ${(error as Error).stack}`);
      reply(response, refusal.code, refusal.message, []);
    }
  }

  private async run(name: CommandName, request: IncomingMessage): Promise<Uint8Array[]> {
    const { signIn } = this.core;
    if (name === 'RelqLogin') {
      const body = await readBody(request, LONGEST_BODY_WITHOUT_SESSION);
      return [encodeAnswer(name, signIn.openSession(readRequest(name, body).request))];
    }
    const { authorization } = request.headers;
    // Asked before the body, which costs memory, and after a slow one, as the session may have ended since.
    const known = signIn.sessionOf(authorization);
    const start = performance.now();
    const body = await readBody(request, LONGEST_BODY);
    const isFresh = performance.now() - start < QUICK_BODY;
    const sender = isFresh ? known : signIn.sessionOf(authorization);
    const id = request.headers['x-request-id'] as string | undefined;
    if (id !== undefined && !REQUEST_ID.test(id)) throw new Refusal(resultCodes.badRequest);
    return this.runFor(request, sender, name, body, id);
  }

  /** Runs a command for somebody who is known to be signed in. */
  runFor(
    request: IncomingMessage,
    { account, session, proof = {} }: { account: Account; session: string; proof?: Proof },
    name: CommandName,
    body: Uint8Array,
    id?: string,
  ): Promise<Uint8Array[]> {
    const { store, rights, keys, signIn, address, now } = this.core;
    const sender = {
      store,
      rights,
      keys,
      caller: { uin: account.uin, session, proof },
      account,
      drive: store.spaces.driveOf(account.uin).id,
      session,
      network: networkOf(request),
      ownProof: (secret: string) => ownProof(secret, request),
      address: address(),
      now,
      wrongTries: signIn.wrongTries,
    };
    return this.commands.run(name, body, sender, id);
  }
}

function reply(response: ServerResponse, code: number, text: string, body: Uint8Array[]): void {
  answer(response, 200, 'application/x-protobuf', body, {
    'x-ret': String(code),
    ...(text && { 'x-ret-msg': encodeURIComponent(text) }),
  });
}
