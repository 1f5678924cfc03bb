import { statfs } from 'node:fs/promises';
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';

/** The service itself must be able to go on writing. */
const RESERVE = 1024 ** 3 / 4;

/** Refuses more bytes than the disk of the folder can take. */
export async function checkDiskRoom(folder: string, bytes: number): Promise<void> {
  const { bavail, bsize } = await statfs(folder);
  if (bytes > bavail * bsize - RESERVE) throw new Refusal(resultCodes.noSpaceLeft);
}
