import { resultCodes } from '@protocol';
import { nameTooLong, Refusal } from '../refusal';

/** In bytes. */
export const LONGEST_NAME = 255;

const NUMBERS_TRIED_IN_ORDER = 16;
const controlCharacter = /[\u0000-\u001f\u007f]/;

/** Refuses what no folder or file may be called. Everything else is kept exactly as it came. */
export function checkName(name: string): void {
  if (isUnseen(name)) throw new Refusal(resultCodes.nameEmpty);
  checkLength(name);
  if (name === '.' || name === '..' || name.includes('/') || controlCharacter.test(name)) {
    throw new Refusal(resultCodes.nameNotAllowed);
  }
}

/** For people, such a name is none. */
export function isUnseen(name: string): boolean {
  return /^[\p{White_Space}\p{Default_Ignorable_Code_Point}\p{Cc}\u2800]*$/u.test(name);
}

export function checkLength(name: string): void {
  if (Buffer.byteLength(name) <= LONGEST_NAME) return;
  throw nameTooLong(`${LONGEST_NAME / 3}个汉字或${LONGEST_NAME}个字母`);
}

/** The nearest to a name from elsewhere that `checkName` lets pass; a long one keeps its ending. */
export function fittedName(name: string): string {
  const plain = name.replace(new RegExp(`/|${controlCharacter.source}`, 'g'), '_');
  const ending = /\.\w{1,16}$/.exec(plain)?.[0] ?? '';
  const start = plain.slice(0, plain.length - ending.length);
  const fitted = shortened(start, LONGEST_NAME - ending.length) + ending;
  return /^\.{1,2}$/.test(fitted) || isUnseen(fitted) ? '_' : fitted;
}

/** `name`, or `name(1)`, `name(2)` and so on before the ending: one that is free. */
export function freeName(name: string, isTaken: (name: string) => boolean): string {
  const dot = name.lastIndexOf('.');
  return freeNumbered(name, dot > 0 ? name.slice(dot) : '', isTaken);
}

/** As `freeName` for folders, whose names have no ending. */
export function freeFolderName(name: string, isTaken: (name: string) => boolean): string {
  return freeNumbered(name, '', isTaken);
}

/** The lowest free number among the first ones; beyond them, one that few look-ups find. */
function freeNumbered(name: string, ending: string, isTaken: (name: string) => boolean): string {
  if (!isTaken(name)) return name;
  const isNumberTaken = (number: number) => isTaken(numbered(name, ending, number));
  let taken = 0;
  let free = 1;
  while (isNumberTaken(free)) {
    taken = free;
    free = free < NUMBERS_TRIED_IN_ORDER ? free + 1 : free * 2;
  }
  while (free - taken > 1) {
    const middle = Math.floor((taken + free) / 2);
    if (isNumberTaken(middle)) taken = middle;
    else free = middle;
  }
  return numbered(name, ending, free);
}

function numbered(name: string, ending: string, number: number): string {
  const suffix = `(${number})${ending}`;
  const room = LONGEST_NAME - Buffer.byteLength(suffix);
  // An ending that leaves no room for the number is cut like the rest of the name.
  if (room <= 0) return numbered(name, '', number);
  return shortened(name.slice(0, name.length - ending.length), room) + suffix;
}

function shortened(text: string, bytes: number): string {
  if (Buffer.byteLength(text) <= bytes) return text;
  return text.slice(0, new TextEncoder().encodeInto(text, new Uint8Array(bytes)).read);
}
