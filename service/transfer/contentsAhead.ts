/*
 * Takes several small contents in one request body, has the blob store write them and keeps them
 * per account until `take` asks for one by SHA-1 and size. A content leaves by `take` in every
 * case, whether it is announced, its time is up or the service closes, so its timer and its share
 * of the account's room end together. Whoever takes it has to call `letGo`.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { LARGEST_ENCLOSED_CONTENT } from '@protocol';
import { answerJson, HttpError, readBody } from '../http/bodies';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import type { Brought } from './blobStore';

/** So long does a content wait for its announcement. */
const LIFETIME = 60_000;
/** Bytes. */
const MOST_AT_ONCE = 1 << 20;
/** Bytes of one account. */
const MOST_WAITING = 16 << 20;
/** What the smallest content takes on a disk. */
const LEAST_ROOM = 4096;

interface Waiting extends Brought {
  end: NodeJS.Timeout;
}

/**
 * `POST /contents?sizes`: small contents, one after the other, that go ahead of their announcements,
 * so that these wait for no disk. One that nobody announces leaves nothing behind.
 */
export class ContentsAhead {
  private readonly waiting = new Map<number, Waiting[]>();
  /** Bytes, of what is still being written, too. */
  private readonly room = new Map<number, number>();

  constructor(private readonly core: Pick<ServiceCore, 'signIn' | 'blobs'>) {}

  async handle(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    if (request.method !== 'POST') throw new HttpError(405, 'Only POST is understood here');
    // An empty place, as in `5,,7`, becomes 0, which `isSmall` refuses.
    const sizes = (url.searchParams.get('sizes') ?? '').split(',').map(Number);
    if (!sizes.every(isSmall)) throw new HttpError(400, 'No such sizes');
    // Small contents count as 4096 bytes each, so one request brings at most 256 of them, however
    // little they hold.
    if (roomOf(...sizes) > MOST_AT_ONCE) throw new HttpError(413, 'The request is too large');
    try {
      // The session is looked up before the body is read, so a request without one costs no memory
      // for contents.
      const { uin } = this.core.signIn.sessionOf(request.headers.authorization).account;
      await this.keepAll(uin, sizes, await readBody(request, MOST_AT_ONCE));
    } catch (error) {
      throw error instanceof Refusal ? new HttpError(403, error.message) : error;
    }
    answerJson(response, 200, {});
  }

  /** What nobody has announced goes. */
  close(): void {
    for (const [uin, all] of this.waiting) {
      // A copy, because `take` removes entries from the list that is being walked.
      for (const { content } of [...all]) this.take(uin, content.sha, content.size)?.letGo();
    }
  }

  /** The caller lets go of it. */
  take(uin: number, sha = '', size = 0): Waiting | undefined {
    const all = this.waiting.get(uin) ?? [];
    // The same content may wait twice; each call takes only the first match and leaves the other
    // with its own timer.
    const index = all.findIndex(
      ({ content }) => content.sha === sha.toLowerCase() && content.size === size,
    );
    if (index < 0) return undefined;
    const [found] = all.splice(index, 1);
    clearTimeout(found.end);
    this.count(uin, -roomOf(size));
    return found;
  }

  private async keepAll(uin: number, sizes: number[], body: Buffer): Promise<void> {
    const length = sizes.reduce((sum, size) => sum + size, 0);
    if (length !== body.length) throw new HttpError(400, 'The request has another size');
    const room = roomOf(...sizes);
    const isTooMuch = (this.room.get(uin) ?? 0) + room > MOST_WAITING;
    if (isTooMuch) throw new HttpError(429, 'Too much waits already');
    // Counted before the wait for the disk, so that requests running side by side see each other's
    // share. It also keeps `count` from dropping the account's list meanwhile.
    this.count(uin, room);
    const brought = await this.core.blobs.bringAll(body, sizes).catch((error: unknown) => {
      // Nothing of this request waits then, so its whole share goes back.
      this.count(uin, -room);
      throw error;
    });
    const all = this.waiting.get(uin) ?? [];
    this.waiting.set(uin, all);
    for (const { content, letGo } of brought) {
      const end = setTimeout(() => this.take(uin, content.sha, content.size)?.letGo(), LIFETIME);
      // The timer alone doesn't keep the process running.
      all.push({ content, letGo, end: end.unref() });
    }
  }

  private count(uin: number, bytes: number): void {
    const sum = (this.room.get(uin) ?? 0) + bytes;
    // At zero nothing waits or is being written, so both maps forget the account.
    if (sum > 0) return void this.room.set(uin, sum);
    this.room.delete(uin);
    this.waiting.delete(uin);
  }
}

function roomOf(...sizes: number[]): number {
  return sizes.reduce((sum, size) => sum + Math.max(size, LEAST_ROOM), 0);
}

function isSmall(size: number): boolean {
  return Number.isInteger(size) && size > 0 && size <= LARGEST_ENCLOSED_CONTENT;
}
