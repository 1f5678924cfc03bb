import { rmSync } from 'node:fs';
import type { Figure } from '../index';
import { run, timeToDisk } from './onDisk';
import { rcloneCopy } from './rclone';

/**
 * How many times as fast we were as `rclone` over SFTP with two transfers, and over WebDAV behind it.
 * Nobody is faster than the disk: the aim leaves a quarter more than a plain copy takes.
 */
export async function againstPeers(
  ours: number,
  aim: number,
  folder: string,
  way: 'up' | 'down',
): Promise<Omit<Figure, 'name'>> {
  const sftp = await rcloneCopy(folder, 'sftp', way);
  const webdav = await rcloneCopy(folder, 'webdav', way);
  const copy = `${folder} copy`;
  const disk = await timeToDisk(() => run('cp', ['-r', '--reflink=never', folder, copy]));
  rmSync(copy, { recursive: true });
  const [us, them, least] = [ours, sftp, disk].map(Math.round);
  return {
    figure: sftp / ours,
    aim: Math.min(aim, sftp / disk / 1.25),
    better: 'higher',
    note: `${us} ms against ${them} ms; ${(webdav / ours).toFixed(2)} times WebDAV; the disk alone ${least} ms`,
  };
}
