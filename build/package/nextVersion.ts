import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { feedFileName, parseFeed } from '../../app/main/updater/feed';
import { isBelow } from '../../base/client/versions';

/**
 * The version of the next package. Clients only take one that is newer than theirs, so the last
 * number goes up where the project's own isn't newer than what the feed holds.
 */
export async function nextVersion(own: string, feed: string, wanted?: string): Promise<string> {
  const text = await readFile(join(feed, feedFileName()), 'utf8').catch(() => undefined);
  if (text === undefined) return wanted ?? own;
  const { version: last } = await parseFeed(text);
  if (wanted && !isBelow(last, wanted)) {
    throw new Error(`Version ${wanted} would reach nobody: ${last} is handed out already`);
  }
  if (wanted || isBelow(last, own)) return wanted ?? own;
  return last.replace(/\d+$/, (number) => String(Number(number) + 1));
}
