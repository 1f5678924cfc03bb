import { FileDigests } from '@base/digest';

const digests = new FileDigests(2, true);

/** Digest of a whole file in lower-case hexadecimal, computed beside the main thread. */
export function digestOfFile(path: string, algorithm: 'md5' | 'sha1'): Promise<string> {
  return digests.digestWhole(path, algorithm);
}
