import type { Figure } from '../index';
import { rcloneCopy } from './rclone';

/**
 * How many times as fast we were as `rclone` over SFTP with two transfers, and over WebDAV behind it.
 * All three have their files on the disk at the end.
 */
export async function againstPeers(
  ours: number,
  folder: string,
  way: 'up' | 'down',
): Promise<Pick<Figure, 'figure' | 'note'>> {
  const sftp = await rcloneCopy(folder, 'sftp', way);
  const webdav = await rcloneCopy(folder, 'webdav', way);
  const [us, them] = [ours, sftp].map(Math.round);
  const note = `${us} ms against ${them} ms; ${(webdav / ours).toFixed(2)} times WebDAV`;
  return { figure: sftp / ours, note };
}
