import { availableParallelism } from 'node:os';
import { serverOf } from '../mounts';
import { WorkerLink } from '../worker';
import { DigestError } from './filePass';
import type { DigestEvent, DigestRequest, FilePass } from './messages';

export interface FileDigest {
  /** SHA-1 of the whole file. */
  sha1: string;
  /** SHA-1 of each block; none for an empty file. */
  blocks: string[];
  size: number;
  /** Size and times of the file: another text means another content. */
  fingerprint: string;
}

/** All that the upload of a small file needs, from one reading. */
export interface SmallFile extends Omit<FileDigest, 'blocks'> {
  md5: string;
  modified: number;
  content: Uint8Array<ArrayBuffer>;
}

export interface DigestJob<Result> {
  /** Rejects with a `DigestError`; stays open when the job is stopped. */
  result: Promise<Result>;
  stop(): void;
}

export interface GrowingDigest extends DigestJob<string[]> {
  /** Tells how many bytes from the start on are in the file by now. */
  advance(available: number): void;
}

/** A worker reads so many small files in less time than another one takes to start. */
const MOST_QUICK = 16;

interface Member {
  /** Where the server is mounted whose files it reads; none for those of this machine. */
  server?: string;
  link: WorkerLink<DigestRequest, DigestEvent>;
  jobs: number;
}

/**
 * Digests files in worker threads, many at a time. Idle, it doesn't keep the process alive. Of the files
 * that people choose, those of each server have workers of their own: one that is away holds up no others.
 */
export class FileDigests {
  private readonly members: Member[] = [];
  private readonly jobs = new Map<number, PassJob>();
  private lastId = 0;

  constructor(
    private readonly size = Math.min(4, Math.max(2, availableParallelism() - 1)),
    private readonly mindsServers = false,
  ) {}

  digestFile(
    path: string,
    blockSize: number,
    progress?: (processed: number) => void,
  ): DigestJob<FileDigest> {
    const jobs = [this.start(path, (id) => ({ type: 'file', id, path, blockSize }))];
    const result = jobs[0].result.then((small) => {
      if (small) return combine(small, small);
      jobs.push(
        this.start(path, (id) => ({ type: 'pass', id, path, algorithms: ['sha1'] }), {
          progress,
        }),
        this.start(path, (id) => ({ type: 'pass', id, path, algorithms: [], blockSize })),
      );
      return combineLarge(jobs[1], jobs[2]);
    });
    return { result, stop: () => jobs.forEach((job) => job.stop()) };
  }

  /** Nothing for a file of more than `largest` bytes. */
  async readSmall(path: string, largest: number): Promise<SmallFile | undefined> {
    const request = { type: 'file', path, blockSize: largest, withContent: true } as const;
    const job = this.start(path, (id) => ({ ...request, id }), { enough: MOST_QUICK });
    const pass = await job.result;
    if (!pass) return undefined;
    const [sha1, md5] = pass.digests;
    const { size, fingerprint, modified, content } = pass;
    return { sha1, md5, size, fingerprint, modified: modified!, content: content! };
  }

  /** Digest of the whole file in lower-case hexadecimal. */
  async digestWhole(path: string, algorithm: 'md5' | 'sha1' | 'sha256'): Promise<string> {
    const job = this.start(path, (id) => ({ type: 'pass', id, path, algorithms: [algorithm] }));
    return (await job.result)!.digests[0];
  }

  /** Digests a file while it is being written, from its start on; ends with the byte `size`. */
  digestGrowing(path: string, size: number, algorithms: string[]): GrowingDigest {
    const request = { type: 'pass', path, algorithms, growsTo: size } as const;
    const job = this.start(path, (id) => ({ ...request, id }));
    return {
      result: job.result.then((pass) => pass!.digests),
      stop: () => job.stop(),
      advance: (available) => job.member.link.send({ type: 'advance', id: job.id, available }),
    };
  }

  async close(): Promise<void> {
    this.jobs.clear();
    await Promise.all(this.members.splice(0).map(({ link }) => link.close()));
  }

  private start(
    path: string,
    request: (id: number) => DigestRequest,
    options: { progress?: (processed: number) => void; enough?: number } = {},
  ): PassJob {
    const member = this.leastBusy(path, options.enough);
    const job = new PassJob((this.lastId += 1), member, this.jobs, options.progress);
    member.link.send(request(job.id));
    return job;
  }

  /** Before one has so many jobs, no other starts. */
  private leastBusy(path: string, enough = 1): Member {
    const server = this.mindsServers ? serverOf(path) : undefined;
    const [least, ...others] = this.members
      .filter((member) => member.server === server)
      .sort((first, second) => first.jobs - second.jobs);
    const isEnough =
      least && (least.jobs < (server ? 1 : enough) || others.length + 1 === this.size);
    return isEnough ? least : this.addMember(server);
  }

  private addMember(server: string | undefined): Member {
    const link = new WorkerLink<DigestRequest, DigestEvent>(
      'digest',
      (events) => {
        for (const event of events) this.jobs.get(event.id)?.receive(event);
      },
      (reason) => this.lose(member, reason),
      server,
    );
    const member: Member = { server, link, jobs: 0 };
    this.members.push(member);
    return member;
  }

  /** A worker that died takes its jobs with it, never the others. */
  private lose(member: Member, reason: Error): void {
    for (const job of this.jobs.values()) {
      if (job.member === member) job.fail(new DigestError('unreadable', reason));
    }
  }
}

/** One pass of a worker over a file. */
class PassJob {
  /** Nothing for a file too large for one go. */
  readonly result: Promise<FilePass | undefined>;
  private resolve!: (pass: FilePass | undefined) => void;
  private reject!: (reason: DigestError) => void;

  constructor(
    readonly id: number,
    readonly member: Member,
    private readonly running: Map<number, PassJob>,
    private readonly progress?: (processed: number) => void,
  ) {
    this.result = new Promise((resolve, reject) => {
      this.resolve = resolve;
      this.reject = reject;
    });
    running.set(id, this);
    member.jobs += 1;
    if (member.jobs === 1) member.link.setBusy(true);
  }

  receive(event: DigestEvent): void {
    if ('processed' in event) {
      this.progress?.(event.processed);
      return;
    }
    if ('failed' in event) return this.fail(new DigestError(event.failed));
    if (this.end()) this.resolve('done' in event ? event.done : undefined);
  }

  fail(reason: DigestError): void {
    if (this.end()) this.reject(reason);
  }

  stop(): void {
    if (this.end()) this.member.link.send({ type: 'drop', id: this.id });
  }

  private end(): boolean {
    if (!this.running.delete(this.id)) return false;
    this.member.jobs -= 1;
    if (this.member.jobs === 0) this.member.link.setBusy(false);
    return true;
  }
}

async function combineLarge(wholeJob: PassJob, blocksJob: PassJob): Promise<FileDigest> {
  try {
    const [whole, blocks] = await Promise.all([wholeJob.result, blocksJob.result]);
    if (whole!.fingerprint !== blocks!.fingerprint) throw new DigestError('changed');
    return combine(whole!, blocks!);
  } catch (error) {
    wholeJob.stop();
    blocksJob.stop();
    throw error;
  }
}

function combine(whole: FilePass, blocks: FilePass): FileDigest {
  return {
    sha1: whole.digests[0],
    blocks: blocks.blocks,
    size: whole.size,
    fingerprint: whole.fingerprint,
  };
}
