import { createHash } from 'node:crypto';
import { mkdir, readdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { resultCodes } from '@protocol';
import { Refusal } from '../refusal';
import { newKey } from '../store/keys';
import type { Torrent } from './readTorrent';

const LIFETIME = 90 * 24 * 60 * 60 * 1000;

/** Keeps the torrents that users have had read. */
export class TorrentShelf {
  constructor(private readonly folder: string) {}

  /** Answers the key that stands for it. */
  async put(torrent: Torrent): Promise<string> {
    const text = JSON.stringify(torrent);
    const key = createHash('sha1').update(text).digest('hex');
    await mkdir(this.folder, { recursive: true, mode: 0o700 });
    const temporary = join(this.folder, newKey());
    await writeFile(temporary, text, { mode: 0o600, flush: true });
    await rename(temporary, join(this.folder, key));
    return key;
  }

  async take(key: string): Promise<Torrent> {
    if (!/^[0-9a-f]{40}$/.test(key)) throw new Refusal(resultCodes.torrentUnreadable);
    const path = join(this.folder, key);
    const now = new Date();
    try {
      await utimes(path, now, now);
      return JSON.parse(await readFile(path, 'utf8')) as Torrent;
    } catch {
      throw new Refusal(resultCodes.torrentUnreadable);
    }
  }

  /** Removes those that no task has used for a long time, and what a crash has left of others. */
  async tidy(): Promise<void> {
    for (const name of await readdir(this.folder).catch(() => [])) {
      const path = join(this.folder, name);
      const { mtimeMs } = await stat(path);
      if (mtimeMs < Date.now() - LIFETIME) await rm(path, { recursive: true, force: true });
    }
  }
}
