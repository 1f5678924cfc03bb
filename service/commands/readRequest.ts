import {
  decodeRequest,
  LARGEST_ENCLOSED_CONTENT,
  latestTime,
  resultCodes,
  resultText,
  type CommandName,
} from '@protocol';
import { Refusal } from '../refusal';
import { MOST_ITEMS } from './limits';

const USUAL_LONGEST_TEXT = 64 * 1024;
const LONGEST_DOCUMENT = 16 * 1024 * 1024;

/** Full batches stay well below it; millions of empty records would take seconds to decode. */
const mostValues = 30 * MOST_ITEMS;

/** Characters of the text fields that may be longer, or must be shorter, than usual. */
const longestTexts: Record<string, number | undefined> = {
  note_html_content: LONGEST_DOCUMENT,
  markdown_content: LONGEST_DOCUMENT,
  torrent_data: LONGEST_DOCUMENT,
  torrent_hex: LONGEST_DOCUMENT,
  file_data: 4 * Math.ceil(LARGEST_ENCLOSED_CONTENT / 3),
  batch_id: 256,
  suffix: 256,
  zip_filename: 4096,
};

/** Numbers that end before they get inexact. A negative one in an unsigned field arrives as huge. */
const largestNumbers: Record<string, number | undefined> = {
  file_attr_mtime: latestTime,
  take_time: latestTime,
};

/**
 * A command's request and head, with every field in its range: numbers exact, texts and lists of
 * bounded length. Refuses everything else, so that no command has to.
 */
export function readRequest<Name extends CommandName>(name: Name, body: Uint8Array) {
  const message = decode(name, body);
  checkField('', message);
  return message;
}

function decode<Name extends CommandName>(name: Name, body: Uint8Array) {
  try {
    return decodeRequest(name, body, mostValues);
  } catch {
    throw new Refusal(resultCodes.badRequest);
  }
}

function checkField(name: string, value: unknown): void {
  if (Array.isArray(value)) {
    if (value.length > MOST_ITEMS) throw new Refusal(resultCodes.tooManyItems);
    for (const item of value) checkField(name, item);
  } else if (typeof value === 'object' && value !== null) {
    for (const [field, inner] of Object.entries(value)) checkField(field, inner);
  } else if (isOutOfRange(name, value)) {
    throw new Refusal(resultCodes.badRequest, `${resultText(resultCodes.badRequest)}：${name}`);
  }
}

function isOutOfRange(name: string, value: unknown): boolean {
  if (typeof value === 'string') return value.length > (longestTexts[name] ?? USUAL_LONGEST_TEXT);
  if (typeof value !== 'number') return false;
  return Math.abs(value) > (largestNumbers[name] ?? Number.MAX_SAFE_INTEGER);
}
