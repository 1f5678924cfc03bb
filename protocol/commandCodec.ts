import descriptors from './generated/protocol.json' with { type: 'json' };
import type { CommandAnswer, CommandName, CommandRequest } from './commands';
import { commandNumbers, type DirListing, type ExtReqHead } from './generated/messages';
import { commandDescriptors } from './commandDescriptors';
import { holdsLongList, MessageCodec, nest } from './messageCodec';

const names = new Map<number, string>(
  Object.entries(commandNumbers).map(([name, number]) => [number, name]),
);

export function commandName(number: number): CommandName | undefined {
  return names.get(number) as CommandName | undefined;
}

/** The bytes of one command's request, a `MsgBody`. */
export function encodeRequest<Name extends CommandName>(
  name: Name,
  request: CommandRequest<Name>,
  head: ExtReqHead = {},
): Uint8Array {
  return codecOf(name).encode({
    ReqMsg_body: { ext_req_head: head, [`.zyvo.${name}MsgReq_body`]: request },
  });
}

/** The request and its head; a request that was left out is an empty record. */
export function decodeRequest<Name extends CommandName>(
  name: Name,
  bytes: Uint8Array,
  mostValues?: number,
): { head: ExtReqHead; request: CommandRequest<Name> } {
  const body = codecOf(name).decode(bytes, mostValues).ReqMsg_body ?? {};
  return {
    head: body.ext_req_head ?? {},
    request: (body[`.zyvo.${name}MsgReq_body`] ?? {}) as CommandRequest<Name>,
  };
}

export function encodeAnswer<Name extends CommandName>(
  name: Name,
  answer: CommandAnswer<Name>,
): Uint8Array {
  return codecOf(name).encode({ RspMsg_body: { [`.zyvo.${name}MsgRsp_body`]: answer } });
}

/** The answer; one that was left out is an empty record. */
export function decodeAnswer<Name extends CommandName>(
  name: Name,
  bytes: Uint8Array,
): CommandAnswer<Name> {
  const body = codecOf(name).decode(bytes).RspMsg_body ?? {};
  return (body[`.zyvo.${name}MsgRsp_body`] ?? {}) as CommandAnswer<Name>;
}

/** As `encodeAnswer`, but it yields before each `partLength` entries of a longer list. */
export function* encodeAnswerInParts(
  name: CommandName,
  answer: object,
  partLength: number,
): Generator<void, Uint8Array[]> {
  if (!holdsLongList(answer, partLength)) return [encodeAnswer(name, answer as never)];
  return joinAnswer(name, yield* codecOf(name).encodeInParts(`${name}MsgRsp`, answer, partLength));
}

/** A part of a long answer, for `joinAnswer`: readers take the lists of all parts together. */
export function encodeAnswerPart<Name extends CommandName>(
  name: Name,
  part: CommandAnswer<Name>,
): Uint8Array {
  return codecOf(name).encodeMessage(`${name}MsgRsp`, part);
}

/** The answer whose lists were encoded in parts; its other fields are those of the last one. */
export function joinAnswer(name: CommandName, parts: Uint8Array[]): Uint8Array[] {
  const answerField = 2;
  return nest(answerField, nest(commandNumbers[name], parts));
}

/** As `encodeAnswerPart`, for the listing of one folder. */
export function encodeListingPart(part: DirListing): Uint8Array {
  return codecOf('DiskDirBatchList').encodeMessage('DirListing', part);
}

/** The answer of `DiskDirBatchList` from the parts of each folder's listing. */
export function joinListings(listings: Uint8Array[][]): Uint8Array[] {
  const listField = 1;
  return joinAnswer(
    'DiskDirBatchList',
    listings.flatMap((parts) => nest(listField, parts)),
  );
}

const codecs = new Map<CommandName, MessageCodec>();

function codecOf(name: CommandName): MessageCodec {
  const known = codecs.get(name);
  if (known) return known;
  const codec = new MessageCodec(commandDescriptors(descriptors, name));
  codecs.set(name, codec);
  return codec;
}
