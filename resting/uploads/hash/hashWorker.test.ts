/*
 * Checks the generated worker script, with both compressors, against Node's own SHA-1. `scanned`
 * runs the script in a fresh context and plays the page's part, so the tests see just what a real
 * worker would post.
 */
import { hash, randomBytes } from 'node:crypto';
import { runInNewContext } from 'node:vm';
import { describe, expect, it, vi } from 'vitest';
import { workerSource } from './hashWorker';
import type { ScanMessage, ScanResult } from './scan';

vi.mock('../support', () => ({ support: {} }));

const FRAGMENT = 512 * 1024;

function scanned(isCompiled: boolean, content: Buffer): Promise<ScanResult> {
  return new Promise((resolve) => {
    const self = {
      onmessage(_event: object) {},
      postMessage: (message: ScanMessage) => message.cmd === 'encryptdone' && resolve(message.data),
    };
    // Only these four globals are handed in, so a script that leans on an import of its module
    // fails here.
    runInNewContext(workerSource(isCompiled), { self, atob, btoa, performance });
    const file = new Blob([new Uint8Array(content)]);
    self.onmessage({ data: { cmd: 'start', data: { file } } });
  });
}

describe.each([true, false])('the worker, compiled: %s', (isCompiled) => {
  it.each([0, 100, FRAGMENT + 1000])('agrees with SHA-1 at %i more bytes', async (more) => {
    const content = randomBytes(FRAGMENT + more);
    const { sha, hash: blocks, checkData } = await scanned(isCompiled, content);
    expect(sha).toBe(hash('sha1', content));
    expect(blocks.at(-1)!.sha).toBe(sha);
    expect(blocks.reduce((sum, { size }) => sum + size, 0)).toBe(content.length);
    // The last 128 bytes, or fewer if the content doesn't end on a multiple of 128: the three
    // cases give 128, 100 and 104.
    expect(checkData).toBe(content.subarray(-(more % 128 || 128)).toString('base64'));
  });

  it('tells the state after a block, which behind a padded message is its digest', async () => {
    const message = randomBytes(FRAGMENT - 9);
    // SHA-1's own padding: one byte 0x80, then the length in bits as eight big-endian bytes, which
    // overwrite the rest of the fill. Message and padding fill the fragment exactly.
    const padding = Buffer.alloc(9, 0x80);
    padding.writeBigUInt64BE(BigInt(message.length * 8), 1);
    const result = await scanned(isCompiled, Buffer.concat([message, padding, randomBytes(100)]));
    // The scan tells each 32-bit word of the state with its bytes reversed, so the digest is
    // swapped likewise before comparing.
    const state = hash('sha1', message, 'buffer').swap32().toString('hex');
    expect([result.hash[0]!.sha, result.checkSha]).toEqual([state, state]);
  });
});
