import { statfsSync } from 'node:fs';
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';

/** Kept for the database: a full disk ends uploads, and nobody's notes. */
const RESERVE = 1024 ** 3 / 4;

const DAY = 24 * 60 * 60 * 1000;
let lastLack = -Infinity;

/** Whether so many bytes more would take the disk's last room. Asking costs less than writing a block. */
export function lacksDiskRoom(folder: string, bytes: number): boolean {
  const { bavail, bsize } = statfsSync(folder);
  const isLacking = bytes > bavail * bsize - RESERVE;
  if (isLacking) lastLack = performance.now();
  return isLacking;
}

/** Whether somebody may be making room, to try again. */
export function lackedDiskRoomLately(): boolean {
  return performance.now() - lastLack < DAY;
}

/** Whatever writes contents asks before, and while it goes on: others write as well. */
export function checkDiskRoom(folder: string, bytes: number): void {
  if (lacksDiskRoom(folder, bytes)) throw new Refusal(resultCodes.serviceDiskFull);
}
