/**
 * The messages that a client and the service exchange. Their source is `messages/*.proto`; after a
 * change there, `npm run protocol` makes the descriptors and types in `generated/` anew. A command's request and
 * answer are extensions of `ReqMsgBody` and `RspMsgBody` under its number, which is never used again.
 */
export * from './generated/messages';
export { MessageCodec } from './messageCodec';
export {
  commandName,
  decodeAnswer,
  decodeRequest,
  encodeAnswer,
  encodeAnswerInParts,
  encodeAnswerPart,
  encodeListingPart,
  encodeRequest,
  joinAnswer,
  joinListings,
} from './commandCodec';
export type { CommandAnswer, CommandName, CommandRequest, RequestSpace } from './commands';
export { isFileDate, latestTime, timeTaken } from './dates';
export { LARGEST_ENCLOSED_CONTENT } from './enclosedContent';
export { natures, type ChangingCommand, type CommandNature } from './natures';
export { resultCodes, resultText, type RefusalCode } from './resultCodes';
