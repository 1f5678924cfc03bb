/*
 * Runs a file through a single SHA-1 in fragments of 512 KiB and notes the interim state after
 * each. The function that `start` returns takes the orders and sets `scan` going; its loop reads,
 * appends and records until the last fragment goes to `finish`, which sends the result. `blocks`,
 * `offset` and the core's chaining state outlive one run of the loop, and that is how a paused
 * scan goes on where it stopped. The three must move together, since a state that doesn't match
 * the offset gives a wrong digest.
 */
import type { Sha1Core } from './sha1Core';

export interface Block {
  /** The state after the block; of the last one, the file's digest. */
  sha: string;
  offset: number;
  size: number;
}

export interface ScanResult {
  sha: string;
  hash: Block[];
  /** The state before the last 1 to 128 bytes, and those bytes as Base64. */
  checkSha: string;
  checkData: string;
}

export type ScanOrder = { cmd: 'start'; data: { file: File } } | { cmd: 'pause' };

export type ScanMessage =
  | { cmd: 'encryptprocess'; data: { processed: number } }
  | { cmd: 'encryptdone'; data: ScanResult }
  | { cmd: 'encrypterror'; error: { ret: number; msg: string } };

/**
 * Hashes a file fragment by fragment, and answers the function that takes its orders. A worker
 * runs its source text, so it uses nothing from outside itself.
 */
export function start(core: Sha1Core, send: (message: ScanMessage) => void) {
  const FRAGMENT = 512 * 1024;
  const CHECK_FRAGMENT = 128;
  const PROGRESS_INTERVAL = 1000;
  let blocks: Block[] = [];
  let offset = 0;
  let isPaused = false;
  let isScanning = false;
  let progressTime = 0;

  const fail = (ret: number, msg: string) => send({ cmd: 'encrypterror', error: { ret, msg } });

  async function read(file: File, end: number): Promise<Uint8Array | undefined> {
    try {
      const bytes = new Uint8Array(await file.slice(offset, end).arrayBuffer());
      // A slice past the end of a file is cut short without an error, so the length is what shows
      // that bytes are missing.
      if (bytes.length < end - offset) throw new Error('The file has shrunk');
      return bytes;
    } catch (error) {
      const reason = (error as Error).stack ?? (error as Error).message;
      fail(2002001, `[encrypt]: ${reason}, name: ${file.name}, start: ${offset}, end: ${end}`);
      blocks = [];
      offset = 0;
      return undefined;
    }
  }

  function finish(bytes: Uint8Array): void {
    // The part kept back is 1 to 128 bytes: a last fragment of 300 bytes splits at 256, one of 256
    // bytes at 128. The part before it is a multiple of 128, and so made of whole 64-byte blocks
    // as `append` demands.
    const boundary = bytes.length - (bytes.length % CHECK_FRAGMENT || CHECK_FRAGMENT);
    const checkBytes = bytes.subarray(boundary);
    core.append(bytes.subarray(0, boundary));
    const checkSha = core.getTempHash();
    const sha = core.finish(checkBytes);
    const hash = [...blocks, { sha, offset, size: bytes.length }];
    const checkData = btoa(String.fromCharCode(...checkBytes));
    send({ cmd: 'encryptdone', data: { sha, hash, checkSha, checkData } });
  }

  async function scan(file: File): Promise<void> {
    if (file.size === 0) return fail(2002023, 'fileSize equal 0，have moved or deleted');
    // Any other offset belongs to a paused scan, whose chaining state must be kept.
    if (offset === 0) core.reset();
    while (!isPaused) {
      const end = Math.min(offset + FRAGMENT, file.size);
      const bytes = await read(file, end);
      if (!bytes) return;
      if (end === file.size) return finish(bytes);
      core.append(bytes);
      blocks.push({ sha: core.getTempHash(), offset, size: bytes.length });
      offset = end;
      if (!isPaused && performance.now() - progressTime > PROGRESS_INTERVAL) {
        progressTime = performance.now();
        send({ cmd: 'encryptprocess', data: { processed: end } });
      }
    }
  }

  return (order: ScanOrder): void => {
    // A pause only raises the flag, and the loop still completes the fragment in hand. A start
    // that comes before the loop has seen the flag lowers it again, and the same loop runs on.
    isPaused = order.cmd === 'pause';
    if (order.cmd === 'pause' || isScanning) return;
    isScanning = true;
    scan(order.data.file)
      .catch((error: unknown) => {
        blocks = [];
        offset = 0;
        fail(2002010, String(error));
      })
      .finally(() => (isScanning = false));
  };
}
