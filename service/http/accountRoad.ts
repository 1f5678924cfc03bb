/*
 * Maps the action in an address to a call of `SignIn` and writes the outcome as JSON. `handle`
 * first checks action, method and content type, then reads the body, and the field helpers check
 * each value before `SignIn` sees it. Bad fields and failed sign-ins are both `SignInError`s and
 * get a JSON answer here. Other errors, such as `HttpError`, pass to the caller.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { resultCodes } from '@protocol';
import { SignInError, type SignIn } from '../accounts/signIn';
import { ownProof } from './ownProof';
import type { AccountKind } from '../store/accounts';
import { answerJson, HttpError, readBody } from './bodies';
import { networkOf } from './networkOf';

const LONGEST_BODY = 16 * 1024;

type Fields = Record<string, unknown>;

/** `/account/<action>`: what the login program needs before there is a session. JSON both ways; a failure is a 4xx with `ret` and `msg`. */
export class AccountRoad {
  private readonly actions: Record<
    string,
    (fields: Fields, request: IncomingMessage) => object | Promise<object>
  >;

  constructor(signIn: SignIn) {
    this.actions = {
      register: (fields, request) =>
        signIn.register(
          kindIn(fields),
          textIn(fields, 'account'),
          textIn(fields, 'password'),
          textIn(fields, 'nick_name', ''),
          { network: networkOf(request), machine: textIn(fields, 'machine', '') },
        ),
      'sign-in': (fields, request) =>
        signIn.signIn(kindIn(fields), textIn(fields, 'account'), textIn(fields, 'password'), {
          network: networkOf(request),
          machine: textIn(fields, 'machine', ''),
        }),
      refresh: (fields, request) => {
        const ticket = textIn(fields, 'refresh_ticket');
        // The proof is made from the same ticket that is being refreshed, together with the
        // request.
        return signIn.refresh(uinIn(fields), ticket, ownProof(ticket, request));
      },
      'sign-out': (fields) => {
        signIn.signOut(uinIn(fields), textIn(fields, 'refresh_ticket'));
        return {};
      },
    };
  }

  async handle(action: string, request: IncomingMessage, response: ServerResponse): Promise<void> {
    // `hasOwn` keeps inherited names such as `constructor` from being taken for an action.
    if (!Object.hasOwn(this.actions, action)) throw new HttpError(404, 'There is no such action');
    if (request.method !== 'POST') throw new HttpError(405, 'Only POST is understood here');
    // A page of another site cannot send this type without asking first, and is never allowed to.
    if (!request.headers['content-type']?.startsWith('application/json')) {
      throw new HttpError(415, 'The body must be application/json');
    }
    try {
      const fields = parseFields(await readBody(request, LONGEST_BODY));
      // The `await` serves actions that answer at once as well as those that return a promise, and
      // brings the failures of both into the `catch`.
      answerJson(response, 200, await this.actions[action](fields, request));
    } catch (error) {
      if (!(error instanceof SignInError)) throw error;
      answerJson(response, error.status, { ret: error.ret, msg: error.message });
    }
  }
}

function parseFields(body: Buffer): Fields {
  try {
    const fields: unknown = JSON.parse(body.toString('utf8'));
    // `null` needs its own test because its `typeof` is `object` too. An array passes here and
    // fails later, when a required field is missing from it.
    if (fields !== null && typeof fields === 'object') return fields as Fields;
  } catch {
    // Answered below, as any other body that is no record.
  }
  throw badField('the body');
}

function textIn(fields: Fields, name: string, absent?: string): string {
  // `null` counts as missing, like an absent field. Without a default that is an error, while an
  // empty text is accepted.
  const value = fields[name] ?? absent;
  if (typeof value !== 'string') throw badField(name);
  return value;
}

function uinIn({ uin }: Fields): number {
  if (typeof uin !== 'number' && typeof uin !== 'string') throw badField('uin');
  // Accepts a number or its text, so 10001 and `"10001"` name the same account.
  return Number(uin);
}

function kindIn(fields: Fields): AccountKind {
  // A request without `login_type` means `kesh`; any unknown kind is refused rather than replaced
  // by it.
  const kind = fields.login_type ?? 'kesh';
  if (kind !== 'kesh' && kind !== 'tolli') throw badField('login_type');
  return kind;
}

/**
 * Returns the error instead of throwing it, so the `throw` stands at the caller and the compiler
 * narrows the types after it.
 */
function badField(name: string): SignInError {
  return new SignInError(400, resultCodes.badRequest, `请求格式有误：${name}`);
}
