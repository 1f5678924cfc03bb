import { fileURLToPath } from 'node:url';

/** The path that an address names on this machine, as a list; an empty one for any other address. */
export function localPath(address: string): string[] {
  try {
    return address.startsWith('file://') ? [fileURLToPath(address)] : [];
  } catch {
    return [];
  }
}
