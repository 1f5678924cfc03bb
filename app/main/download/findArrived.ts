import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import type { DownloadInfo } from '@bridge';
import { callFor, serverOf } from '@base/mounts';
import { digestOfFile } from '@native/sdk/digest';
import type { DownloadEngine } from '@native/sdk/download';
import { localName } from '../files/cloudPath';
import { numberedNames } from './targetNames';

/**
 * A file can take its place a moment before a pause or a crash, and nobody hears of it. Answers the
 * names of those that have this content and were written since that time.
 */
export async function findArrived(
  folder: string,
  { filename, fileSize, fileSha1 }: DownloadInfo,
  since: number,
  engine: Pick<DownloadEngine, 'lookAt'>,
): Promise<string[]> {
  const found: string[] = [];
  try {
    const wanted = localName(filename);
    const { leftovers } = await engine.lookAt(folder, wanted, fileSha1, fileSize);
    // Its data becomes the file: while that is still there, a file with this content is another's.
    if (leftovers?.canContinue) return [];
    for (const name of numberedNames(wanted)) {
      const path = join(folder, name);
      // It bears the date that it has in the cloud; only the last change of its facts tells when it came.
      const { size, ctimeMs } = await callFor(path, () => lstat(path));
      // A server writes the time of its own clock.
      const isOlder = !serverOf(path) && ctimeMs < since;
      if (size !== fileSize || isOlder) continue;
      if ((await digestOfFile(path, 'sha1')) === fileSha1.toLowerCase()) found.push(name);
    }
  } catch {
    // The first name that no file bears ends the search.
  }
  return found;
}
