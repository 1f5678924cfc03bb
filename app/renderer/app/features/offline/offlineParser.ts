/*
 * Sends a torrent's bytes, as hexadecimal text, or a link to the disk service, and leaves answers
 * and failures to the caller.
 */
import { namespace as diskServices } from '@shared/requests/diskServices';

export async function parseTorrent(file: File) {
  const torrentData = binb2hex(await readerFile(file));
  return diskServices('PERSON').addBtTorrentFile({ torrentName: file.name, torrentData });
}

export function parseMagnet(url: string) {
  return diskServices('PERSON').addUrlOffineDownloadTask({ url });
}

async function readerFile(file: File): Promise<Uint8Array> {
  return new Uint8Array(await file.arrayBuffer());
}

/**
 * Worked out once, so each byte costs only a lookup; 10 gives '0a', not 'a'.
 */
const digits = Array.from({ length: 256 }, (_, byte) => byte.toString(16).padStart(2, '0'));

/** Two lower-case digits a byte. */
export function binb2hex(bytes: Uint8Array): string {
  let text = '';
  for (const byte of bytes) text += digits[byte];
  return text;
}
