import protobuf from 'protobufjs';
import descriptors from './generated/protocol.json' with { type: 'json' };
import {
  commandNumbers,
  type CommandMessages,
  type DirListing,
  type ExtReqHead,
} from './generated/messages';
import { commandDescriptors } from './commandDescriptors';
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
  return codecOf(name).encode({
    ReqMsg_body: { ext_req_head: head, [`.zyvo.${name}MsgReq_body`]: request },
  });
}

/** The request and its head; a request that was left out is an empty record. */
export function decodeRequest<Name extends CommandName>(
  name: Name,
  bytes: Uint8Array,
): { head: ExtReqHead; request: Request<Name> } {
  const body = codecOf(name).decode(bytes).ReqMsg_body ?? {};
  return {
    head: body.ext_req_head ?? {},
    request: (body[`.zyvo.${name}MsgReq_body`] ?? {}) as Request<Name>,
  };
}

export function encodeAnswer<Name extends CommandName>(
  name: Name,
  answer: Answer<Name>,
): Uint8Array {
  return codecOf(name).encode({ RspMsg_body: { [`.zyvo.${name}MsgRsp_body`]: answer } });
}

/** The answer; one that was left out is an empty record. */
export function decodeAnswer<Name extends CommandName>(
  name: Name,
  bytes: Uint8Array,
): Answer<Name> {
  const body = codecOf(name).decode(bytes).RspMsg_body ?? {};
  return (body[`.zyvo.${name}MsgRsp_body`] ?? {}) as Answer<Name>;
}

/** A part of a long folder listing, for `joinListing`. */
export function encodeListingPiece(piece: DirListing): Uint8Array {
  return codecOf('DiskDirBatchList').encodeMessage('DirListing', piece);
}

/**
 * The answer of `DiskDirBatchList` for one folder whose listing was encoded in pieces: readers take
 * the lists of all pieces together, and other fields from the last one.
 */
export function joinListing(pieces: Uint8Array[]): Uint8Array[] {
  const answerField = 2;
  const listField = 1;
  return nest(answerField, nest(commandNumbers.DiskDirBatchList, nest(listField, pieces)));
}

function nest(field: number, parts: Uint8Array[]): Uint8Array[] {
  const lengthDelimited = 2;
  const length = parts.reduce((sum, part) => sum + part.length, 0);
  const tag = (field << 3) | lengthDelimited;
  return [protobuf.Writer.create().uint32(tag).uint32(length).finish(), ...parts];
}

const codecs = new Map<CommandName, MessageCodec>();

function codecOf(name: CommandName): MessageCodec {
  const known = codecs.get(name);
  if (known) return known;
  const codec = new MessageCodec(commandDescriptors(descriptors, name));
  codecs.set(name, codec);
  return codec;
}
