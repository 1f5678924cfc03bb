import { closeSync, openSync } from 'node:fs';
import { dirname } from 'node:path';
import { DiskFlush } from '@base/diskFlush';
import { FolderFlushes } from '@base/folderFlushes';
import { digestOfFile } from '../sdk/digest';
import { discardPartialFile, discardStates, isUnsettled } from './temporaryFiles';

const folders = new FolderFlushes();

/**
 * Looks at a file again that took its place and then saw its program or the whole machine end. True
 * when it has this content, which lies on the disk then; a damaged one is gone.
 */
export async function settle(target: string, sha1: string, size: number): Promise<boolean> {
  if (!isUnsettled(target, sha1, size)) return false;
  const isWhole = (await digestOfFile(target, 'sha1')) === sha1 && (await reachesDisk(target));
  if (isWhole) discardStates(target);
  else discardPartialFile(target);
  return isWhole;
}

async function reachesDisk(path: string): Promise<boolean> {
  const descriptor = openSync(path, 'r+');
  try {
    await new DiskFlush(descriptor).end();
    await folders.flush(dirname(path));
    return true;
  } catch {
    return false;
  } finally {
    closeSync(descriptor);
  }
}
