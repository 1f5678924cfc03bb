import { fileURLToPath } from 'node:url';
import { textPath } from './textPath';

/** The path that an address names on this machine, as a list; an empty one for any other address. */
export function localPath(address: string): string[] {
  if (!address.startsWith('file://')) return [];
  try {
    return [isTextAddress(address) ? fileURLToPath(address) : textPath(bytesOf(address))];
  } catch {
    return [];
  }
}

/** Whether what the address names can be written as text. */
export function isTextAddress(address: string): boolean {
  try {
    decodeURIComponent(address);
    return true;
  } catch {
    return false;
  }
}

function bytesOf(address: string): Buffer {
  const letter = (_: string, digits: string) => String.fromCharCode(parseInt(digits, 16));
  const letters = new URL(address).pathname.replace(/%([\da-f]{2})/gi, letter);
  return Buffer.from(letters, 'latin1');
}
