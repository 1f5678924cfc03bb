export const LARGEST_PICTURE = 32 << 20;

const signatures: [type: string, start: RegExp][] = [
  ['image/png', /^\x89PNG/],
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/gif', /^GIF8/],
  ['image/webp', /^RIFF.{4}WEBP/s],
  ['image/avif', /^.{4}ftypavif/s],
  ['image/bmp', /^BM/],
  ['image/svg+xml', /^(\xef\xbb\xbf)?\s*(<[?!][^>]*>\s*)*<svg\b/],
];

/** By the bytes, whatever the sender called them. None for what is no picture. */
export function pictureType(content: Buffer): string | undefined {
  const head = content.toString('latin1', 0, 1024);
  return signatures.find(([, start]) => start.test(head))?.[0];
}
