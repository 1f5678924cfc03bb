import { createHash } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { LARGEST_ENCLOSED_CONTENT } from '@protocol';
import { answerJson, HttpError, readBody } from '../http/bodies';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';

/** So long does a content wait for its announcement. */
const LIFETIME = 60_000;
const MOST_AT_ONCE = 64;
/** Bytes of one account. */
const MOST_WAITING = 16 << 20;

export interface Content {
  sha: string;
  md5: string;
  size: number;
}

interface Waiting {
  content: Content;
  /** To be called once a commit has named the content, or none will. */
  release: () => void;
  end: NodeJS.Timeout;
}

/**
 * `POST /contents?sizes`: small contents, one after the other, that go ahead of their announcements,
 * so that these wait for no disk. One that nobody announces leaves nothing behind.
 */
export class ContentsAhead {
  private readonly waiting = new Map<number, Waiting[]>();
  private readonly bytes = new Map<number, number>();

  constructor(private readonly core: Pick<ServiceCore, 'signIn' | 'blobs' | 'store'>) {}

  async handle(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    if (request.method !== 'POST') throw new HttpError(405, 'Only POST is understood here');
    const sizes = (url.searchParams.get('sizes') ?? '').split(',').map(Number);
    if (sizes.length > MOST_AT_ONCE || !sizes.every(isSmall))
      throw new HttpError(400, 'No such sizes');
    const total = sizes.reduce((sum, size) => sum + size, 0);
    try {
      const { uin } = this.core.signIn.sessionOf(request.headers.authorization).account;
      await this.takeAll(uin, sizes, total, () => readBody(request, total));
    } catch (error) {
      throw error instanceof Refusal ? new HttpError(403, error.message) : error;
    }
    answerJson(response, 200, {});
  }

  /** The caller releases it. */
  take(uin: number, sha = '', size = 0): Waiting | undefined {
    const all = this.waiting.get(uin) ?? [];
    const index = all.findIndex(
      ({ content }) => content.sha === sha.toLowerCase() && content.size === size,
    );
    if (index < 0) return undefined;
    const [found] = all.splice(index, 1);
    clearTimeout(found.end);
    this.count(uin, -size);
    return found;
  }

  private async takeAll(
    uin: number,
    sizes: number[],
    total: number,
    read: () => Promise<Buffer>,
  ): Promise<void> {
    if ((this.bytes.get(uin) ?? 0) + total > MOST_WAITING) {
      throw new HttpError(429, 'Too much waits already');
    }
    this.count(uin, total);
    const body = await read().catch((error: unknown) => {
      this.count(uin, -total);
      throw error;
    });
    if (body.length < total) {
      this.count(uin, -total);
      throw new HttpError(400, 'The request is too short');
    }
    let start = 0;
    const parts = sizes.map((size) => body.subarray(start, (start += size)));
    const results = await Promise.allSettled(parts.map((part) => this.keep(uin, part)));
    for (const [index, { status }] of results.entries()) {
      if (status === 'rejected') this.count(uin, -sizes[index]);
    }
    const failure = results.find((result) => result.status === 'rejected');
    if (failure) throw failure.reason;
  }

  private async keep(uin: number, bytes: Buffer): Promise<void> {
    const content = contentOf(bytes);
    const { blobs, store } = this.core;
    const isKnown = () => store.uploads.isKnownContent(content.sha);
    const release = await blobs.bring(bytes, content.sha, isKnown);
    const end = setTimeout(() => this.take(uin, content.sha, content.size)?.release(), LIFETIME);
    const all = this.waiting.get(uin) ?? [];
    this.waiting.set(uin, all);
    all.push({ content, release, end: end.unref() });
  }

  private count(uin: number, bytes: number): void {
    const sum = (this.bytes.get(uin) ?? 0) + bytes;
    if (sum > 0) return void this.bytes.set(uin, sum);
    this.bytes.delete(uin);
    this.waiting.delete(uin);
  }
}

export function contentOf(bytes: Buffer): Content {
  const digest = (name: string) => createHash(name).update(bytes).digest('hex');
  return { sha: digest('sha1'), md5: digest('md5'), size: bytes.length };
}

function isSmall(size: number): boolean {
  return Number.isInteger(size) && size > 0 && size <= LARGEST_ENCLOSED_CONTENT;
}
