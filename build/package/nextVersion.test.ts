/*
 * Publishes one version after another into a temporary feed and checks which number `nextVersion`
 * picks or refuses.
 */
import { generateKeyPairSync } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { publishArchive } from './archive';
import { nextVersion } from './nextVersion';

it('makes each package newer than the last, or refuses it', async () => {
  const feed = mkdtempSync(join(tmpdir(), 'feed-'));
  onTestFinished(() => rmSync(feed, { recursive: true }));
  const { privateKey: signingKey } = generateKeyPairSync('ed25519');
  const publish = async (own: string, wanted?: string) => {
    const version = await nextVersion(own, feed, wanted);
    await publishArchive({ productName: 'Zyvo', version, files: new Map(), signingKey }, feed);
    return version;
  };
  // The order matters, as each step meets what the ones before left in the feed: the project's own
  // 5.2.9 after 5.3.0 gives 5.3.1. The refused 5.3.1 ends before anything is published, so 5.4 is
  // compared with 5.3.1 still.
  expect(await publish('5.2.1')).toBe('5.2.1');
  expect(await publish('5.2.1')).toBe('5.2.2');
  expect(await publish('5.3.0')).toBe('5.3.0');
  expect(await publish('5.2.9')).toBe('5.3.1');
  await expect(publish('5.2.9', '5.3.1')).rejects.toThrow('5.3.1 is handed out already');
  expect(await publish('5.2.9', '5.4')).toBe('5.4');
});
