/*
 * Downloads one file over HTTP range requests, checks its SHA-1 and puts it in place. A small file
 * is gathered in memory and written in one go. A large one goes to a `PartialFile`: several
 * channels take spans from a shared list of gaps, while a digest follows the unbroken data at the
 * front, so that little is left to read at the end. `fetchSpan` serves both ways and tries again
 * after failures as long as `Persistence` lets it. One abort signal, set off by `stop`, reaches
 * the requests and the final writing.
 */
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import type { FileDigests, GrowingDigest } from '@base/digest';
import {
  isPassing,
  overChannels,
  Persistence,
  SpeedMeter,
  type ByteRange,
  type ConnectionPool,
  type ResponseHead,
  type Server,
} from '../transfer';
import { downloadFailures } from './codes';
import type { DownloadOrder } from './messages';
import { isFileName, PartialFile, writeWholeFile } from './partialFile';

/** Files up to this size come in one request and need no state. */
const SMALL_FILE = 1 << 20;
/**
 * Bounds for the length of one request, 1 to 16 MiB; the last piece of a gap may be shorter.
 */
const SMALLEST_SPAN = 1 << 20;
const LARGEST_SPAN = 16 << 20;
/**
 * Milliseconds. What came after the last save is fetched again if the process dies.
 */
const SAVE_INTERVAL = 250;
/**
 * The digest hears of new data in steps of 4 MiB rather than at every chunk.
 */
const DIGEST_STEP = 4 << 20;

/** Fetches one file: from what is there to the checked file in its place. */
export class FileDownload {
  processed = 0;
  /** The service can't be reached for now. */
  isCutOff = false;
  readonly speed = new SpeedMeter();
  private readonly target: string;
  private readonly server: Server;
  private readonly path: string;
  private readonly stopped = new AbortController();

  constructor(
    private readonly order: DownloadOrder,
    private readonly connections: ConnectionPool,
    private readonly digests: FileDigests,
  ) {
    if (!isFileName(order.name)) throw downloadFailures.badName();
    this.target = join(order.folder, order.name);
    const url = new URL(order.url);
    const isSecure = url.protocol === 'https:';
    // `URL` leaves the port out when it is the scheme's default, so 443 or 80 steps in.
    this.server = {
      isSecure,
      host: url.hostname,
      port: Number(url.port) || (isSecure ? 443 : 80),
      address: order.ip || undefined,
    };
    this.path = url.pathname + url.search;
  }

  /** Resolves when the complete file stands in its place. */
  async run(): Promise<void> {
    if (this.order.size <= SMALL_FILE) return this.fetchSmallFile();
    const wasContinued = await this.fetchLargeFile();
    // The damaged data is gone by now, so this second attempt starts anew and either completes or
    // throws.
    if (wasContinued === 'wrong') await this.fetchLargeFile();
  }

  /** What has come so far stays for a later download. */
  stop(): void {
    this.stopped.abort();
  }

  private async fetchSmallFile(): Promise<void> {
    const { size, sha1 } = this.order;
    const content = Buffer.alloc(size);
    const span = { from: 0, to: size };
    // An empty file needs no request, and its range would read `bytes=0--1`. Its digest is still
    // checked.
    if (size > 0) {
      const persistence = new Persistence(this.stopped.signal);
      await this.fetchSpan(span, persistence, (bytes, position) => bytes.copy(content, position));
    }
    if (!isSame(createHash('sha1').update(content).digest('hex'), sha1)) {
      throw downloadFailures.wrongContent();
    }
    this.stopped.signal.throwIfAborted();
    await writeWholeFile(this.target, content, this.order, this.stopped.signal);
  }

  /**
   * Answers "wrong" when the data of an earlier download turned out to be damaged: it is gone then,
   * and a new start is worth it.
   */
  private async fetchLargeFile(): Promise<'wrong' | void> {
    const { size, sha1 } = this.order;
    const file = PartialFile.open(this.target, sha1, size);
    // Noted before new data is added to `done`: only a mismatch with older data in it is worth a
    // second attempt.
    const wasContinued = file.done.total > 0;
    this.processed = file.done.total;
    const digest = this.digests.digestGrowing(file.path, size, ['sha1']);
    // Looked at when all data has come; until then its failure must not go unheard.
    digest.result.catch(() => {});
    try {
      await this.fetchMissing(file, digest);
      const [found] = await digest.result;
      this.stopped.signal.throwIfAborted();
      if (isSame(found, sha1)) {
        // The `await` is needed: without it `finally` would close the descriptor while `complete`
        // still uses it.
        return await file.complete(this.order, this.stopped.signal);
      }
      file.discard();
      if (!wasContinued) throw downloadFailures.wrongContent();
      return 'wrong';
    } finally {
      digest.stop();
      file.close();
    }
  }

  private async fetchMissing(file: PartialFile, digest: GrowingDigest): Promise<void> {
    const gaps = file.done.missing(this.order.size);
    let digested = 0;
    let saved = performance.now();
    const take = (bytes: Buffer, position: number) => {
      file.write(bytes, position);
      // Only data without a hole before it can be digested, so the prefix counts and not the
      // total.
      const { prefix } = file.done;
      if (prefix - digested >= DIGEST_STEP) digest.advance((digested = prefix));
      if (performance.now() - saved < SAVE_INTERVAL) return;
      file.save();
      saved = performance.now();
    };
    // A continued download may have data at the front already, which the digest can begin with.
    digest.advance((digested = file.done.prefix));
    const fetchSpans = async (failed: AbortSignal) => {
      // One for each channel, so that failures are counted apart.
      const persistence = new Persistence(this.stopped.signal);
      while (!failed.aborted) {
        // Taking a span involves no waiting, so no two channels get the same one.
        const span = this.nextSpan(gaps);
        if (!span) return;
        await this.fetchSpan(span, persistence, take, failed);
      }
    };
    // Saved after a failure or a stop as well, so that a later download can go on from here.
    await overChannels(Math.max(1, this.order.channels), fetchSpans).finally(() => file.save());
    digest.advance(this.order.size);
  }

  /** Spans are handed out from the front, so that the digest can follow the data. */
  private nextSpan(gaps: ByteRange[]): { from: number; to: number } | undefined {
    const gap = gaps.at(0);
    if (!gap) return undefined;
    // With 4 channels, 10 MiB make spans of 2.5 MiB; 100 MiB are held to 16 MiB, and 2 MiB are
    // raised to 1 MiB.
    const share = Math.ceil(this.order.size / Math.max(1, this.order.channels));
    const length = Math.min(LARGEST_SPAN, Math.max(SMALLEST_SPAN, share));
    const from = gap[0];
    const to = Math.min(gap[1], from + length);
    if (to === gap[1]) gaps.shift();
    else gap[0] = to;
    return { from, to };
  }

  /** Fetches the span over as many connections as it takes; `span.from` moves with the data. */
  private async fetchSpan(
    span: { from: number; to: number },
    persistence: Persistence,
    take: (bytes: Buffer, position: number) => void,
    given?: AbortSignal,
  ): Promise<void> {
    // An answer that breaks off leaves only the rest to ask for: after 300 of 1000 bytes the next
    // range begins at 300.
    while (span.from < span.to) {
      if (given?.aborted) return;
      const { from } = span;
      try {
        await this.request(span, (bytes) => {
          // Comes before the counting, so that bytes that could not be written don't count as
          // fetched.
          take(bytes, span.from);
          span.from += bytes.length;
          this.processed += bytes.length;
          this.speed.add(bytes.length);
          this.isCutOff = false;
          persistence.wentOn();
        });
        // Without this, an answer without data would be asked for again at once, without end.
        if (span.from === from) throw new Error('The answer is empty');
      } catch (error) {
        this.isCutOff ||= persistence.hasFailed;
        // If this throws, the span is given up; if it returns, the loop tries again.
        await persistence.failed(error);
      }
    }
  }

  private request(
    span: { from: number; to: number },
    take: (bytes: Buffer) => void,
  ): Promise<void> {
    // Settled before any data comes, since `span.from` moves during the answer.
    const isWhole = span.from === 0 && span.to === this.order.size;
    // The end of a `Range` is inclusive: the span from 0 to 1048576 asks for `bytes=0-1048575`.
    const request = {
      method: 'GET' as const,
      path: this.path,
      headers: { Cookie: this.order.cookie, Range: `bytes=${span.from}-${span.to - 1}` },
    };
    return this.connections.use(this.server, this.stopped.signal, async (connection) => {
      const head = await connection.send(request, (bytes, head) => {
        // The text of an error page must not end up in the file.
        if (isContent(head, isWhole)) take(bytes);
      });
      if (!isContent(head, isWhole)) throw failureOf(head);
    });
  }
}

function isContent({ status }: ResponseHead, isWhole: boolean): boolean {
  // A 200 brings the file from its first byte on, so for any later span the data would land at the
  // wrong position.
  return status === 206 || (status === 200 && isWhole);
}

function failureOf({ status }: ResponseHead): Error {
  if (status === 451) return downloadFailures.blocked();
  if (isPassing(status)) return new Error(`Status ${status}`);
  return downloadFailures.refused(status);
}

function isSame(found: string, expected: string): boolean {
  return expected === '' || found === expected;
}
