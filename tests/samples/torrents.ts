/*
 * Builds the bytes of a torrent file: the contents are joined into one stream, the stream is cut
 * into pieces that are hashed with SHA-1, and the description is written in bencoding.
 */
import { createHash } from 'node:crypto';

const PIECE = 16 * 1024;

interface TorrentOptions {
  trackers?: string[];
  webSeeds?: string[];
}

/** A torrent of the files, by their paths in it. */
export function torrentOf(
  name: string,
  files: Record<string, Buffer>,
  { trackers = [], webSeeds = [] }: TorrentOptions = {},
): Buffer {
  const all = Buffer.concat(Object.values(files));
  // Pieces run across the borders between files. The last may be short: 40,000 bytes make three,
  // of 16,384, 16,384 and 7,232.
  const pieces = Array.from({ length: Math.ceil(all.length / PIECE) }, (_, index) =>
    createHash('sha1')
      .update(all.subarray(index * PIECE, (index + 1) * PIECE))
      .digest(),
  );
  const info = {
    files: Object.entries(files).map(([path, content]) => ({
      length: content.length,
      path: path.split('/'),
    })),
    name,
    'piece length': PIECE,
    pieces: Buffer.concat(pieces),
  };
  return bencoded({ 'announce-list': trackers.map((each) => [each]), info, 'url-list': webSeeds });
}

/** Keys must come in their order. */
export function bencoded(value: unknown): Buffer {
  if (typeof value === 'number') return Buffer.from(`i${value}e`);
  if (typeof value === 'string') return bencoded(Buffer.from(value));
  // Must come before the object case, which would take a Buffer for a dictionary.
  if (Buffer.isBuffer(value)) return Buffer.concat([Buffer.from(`${value.length}:`), value]);
  // Entries are flattened to key, value, key, value and are not sorted here.
  const [mark, parts] = Array.isArray(value)
    ? ['l', value]
    : ['d', Object.entries(value as object).flat()];
  return Buffer.concat([Buffer.from(mark), ...parts.map(bencoded), Buffer.from('e')]);
}
