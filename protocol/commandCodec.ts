import descriptors from './generated/protocol.json' with { type: 'json' };
import type { CommandMessages, ExtReqHead } from './generated/messages';
import { MessageCodec } from './messageCodec';

export type CommandName = keyof CommandMessages;

type Request<Name extends CommandName> = CommandMessages[Name]['request'];
type Answer<Name extends CommandName> = CommandMessages[Name]['answer'];

/** The bytes of one command's request, a `MsgBody`. */
export function encodeRequest<Name extends CommandName>(
  name: Name,
  request: Request<Name>,
  head: ExtReqHead = {},
): Uint8Array {
  return codec().encode({
    ReqMsg_body: { ext_req_head: head, [`.zyvo.${name}MsgReq_body`]: request },
  });
}

/** The request and its head; a request that was left out is an empty record. */
export function decodeRequest<Name extends CommandName>(
  name: Name,
  bytes: Uint8Array,
): { head: ExtReqHead; request: Request<Name> } {
  const body = codec().decode(bytes).ReqMsg_body ?? {};
  return {
    head: body.ext_req_head ?? {},
    request: (body[`.zyvo.${name}MsgReq_body`] ?? {}) as Request<Name>,
  };
}

export function encodeAnswer<Name extends CommandName>(
  name: Name,
  answer: Answer<Name>,
): Uint8Array {
  return codec().encode({ RspMsg_body: { [`.zyvo.${name}MsgRsp_body`]: answer } });
}

/** The answer; one that was left out is an empty record. */
export function decodeAnswer<Name extends CommandName>(
  name: Name,
  bytes: Uint8Array,
): Answer<Name> {
  const body = codec().decode(bytes).RspMsg_body ?? {};
  return (body[`.zyvo.${name}MsgRsp_body`] ?? {}) as Answer<Name>;
}

let sharedCodec: MessageCodec | undefined;

function codec(): MessageCodec {
  return (sharedCodec ??= new MessageCodec(descriptors));
}
