import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';

export const longestName = 255;

const controlCharacter = /[\u0000-\u001f\u007f]/;
const nothingToSee = /^[\p{White_Space}\p{Default_Ignorable_Code_Point}\p{Cc}\u2800]+$/u;

/** Refuses what no folder or file may be called. Everything else is kept exactly as it came. */
export function checkName(name: string): void {
  if (name === '') throw new Refusal(resultCodes.nameEmpty);
  if (Buffer.byteLength(name) > longestName) throw new Refusal(resultCodes.nameTooLong);
  if (name === '.' || name === '..' || name.includes('/') || controlCharacter.test(name)) {
    throw new Refusal(resultCodes.nameNotAllowed);
  }
  if (nothingToSee.test(name)) throw new Refusal(resultCodes.nameNotAllowed);
}

/** `name`, or `name(1)`, `name(2)` and so on before the ending: the first one that is free. */
export function freeName(name: string, isTaken: (name: string) => boolean): string {
  if (!isTaken(name)) return name;
  const dot = name.lastIndexOf('.');
  const ending = dot > 0 ? name.slice(dot) : '';
  const stem = ending ? name.slice(0, dot) : name;
  for (let number = 1; ; number += 1) {
    const suffix = `(${number})${ending}`;
    // An ending that leaves no room for the number is cut like the rest of the name.
    if (Buffer.byteLength(suffix) >= longestName) return freeFolderName(name, isTaken);
    const candidate = shortened(stem, longestName - Buffer.byteLength(suffix)) + suffix;
    if (!isTaken(candidate)) return candidate;
  }
}

/** As `freeName` for folders, whose names have no ending. */
export function freeFolderName(name: string, isTaken: (name: string) => boolean): string {
  if (!isTaken(name)) return name;
  for (let number = 1; ; number += 1) {
    const suffix = `(${number})`;
    const candidate = shortened(name, longestName - suffix.length) + suffix;
    if (!isTaken(candidate)) return candidate;
  }
}

function shortened(text: string, bytes: number): string {
  let result = text;
  while (Buffer.byteLength(result) > bytes) {
    result = [...result].slice(0, -1).join('');
  }
  return result;
}
