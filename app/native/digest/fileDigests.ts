/*
 * Spreads digest requests over a few worker threads and turns their events back into promises. A
 * request gets an id, a worker and an entry in `jobs`; events find their entry by that id, and the
 * first one that isn't mere progress ends the job. A small file takes one request, a larger one
 * two more passes side by side, and a growing file one pass that hears how far it may read. The
 * count of open jobs on a worker decides who gets the next one and when its link is idle, so
 * starts and ends must stay paired.
 */
import { availableParallelism } from 'node:os';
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

export interface DigestJob<Result> {
  /** Rejects with a `DigestError`; stays open when the job is stopped. */
  result: Promise<Result>;
  stop(): void;
}

export interface GrowingDigest extends DigestJob<string[]> {
  /** Tells how many bytes from the start on are in the file by now. */
  advance(available: number): void;
}

interface Job {
  member: Member;
  progress?: (processed: number) => void;
  settle(event: DigestEvent): void;
  fail(reason: DigestError): void;
}

interface Member {
  link: WorkerLink<DigestRequest, DigestEvent>;
  jobs: number;
}

/** Digests files in worker threads, many at a time. Idle, it doesn't keep the process alive. */
export class FileDigests {
  private readonly members: Member[] = [];
  /**
   * An id that is missing here has ended or was stopped, and late events for it are ignored.
   */
  private readonly jobs = new Map<number, Job>();
  private lastId = 0;

  /**
   * One less than the parallelism, held between two and four: 2 gives 2, 4 gives 3 and 16 gives 4.
   */
  constructor(private readonly size = Math.min(4, Math.max(2, availableParallelism() - 1))) {}

  digestFile(
    path: string,
    blockSize: number,
    progress?: (processed: number) => void,
  ): DigestJob<FileDigest> {
    // Collects the stop of each request as it starts, since the two passes exist only after the
    // first answer.
    const open: (() => void)[] = [];
    const pass = (algorithms: string[], blocks?: number, onProgress?: typeof progress) => {
      const job = this.start(
        (id) => ({ type: 'pass', id, path, algorithms, blockSize: blocks }),
        onProgress,
      );
      open.push(job.stop);
      return job.result as Promise<FilePass>;
    };
    const first = this.start((id) => ({ type: 'file', id, path, blockSize }));
    open.push(first.stop);
    let isStopped = false;
    const result = first.result.then(async (small) => {
      // The one answer holds both the digest and the blocks, so it serves as both passes.
      if (small) return combine(small, small);
      // A stop between the first answer and this step must not start passes that nothing would
      // end.
      if (isStopped) return new Promise<never>(() => {});
      const [whole, blocks] = await Promise.all([
        pass(['sha1'], undefined, progress),
        pass([], blockSize),
      ]);
      // Both passes read the file on their own; if it changed in between, digest and blocks would
      // describe different contents.
      if (whole.fingerprint !== blocks.fingerprint) throw new DigestError('changed');
      return combine(whole, blocks);
    });
    const stop = () => {
      isStopped = true;
      for (const each of open) each();
    };
    // When one pass fails, the other is dropped. For a job that has ended, its stop does nothing.
    result.catch(stop);
    return { result, stop };
  }

  /** Digests a file while it is being written, from its start on; ends with the byte `size`. */
  digestGrowing(path: string, size: number, algorithms: string[]): GrowingDigest {
    const job = this.start((id) => ({ type: 'pass', id, path, algorithms, growsTo: size }));
    return {
      result: job.result.then((pass) => pass!.digests),
      stop: job.stop,
      advance: (available) => job.ask({ type: 'advance', id: job.id, available }),
    };
  }

  async close(): Promise<void> {
    // Cleared first, so that a later `stop` finds no job and sends nothing to a closed link.
    // Results still open stay open.
    this.jobs.clear();
    await Promise.all(this.members.splice(0).map(({ link }) => link.close()));
  }

  private start(
    request: (id: number) => DigestRequest,
    progress?: (processed: number) => void,
  ): {
    id: number;
    /** Nothing for a file too large for one go. */
    result: Promise<FilePass | undefined>;
    ask(request: DigestRequest): void;
    stop(): void;
  } {
    const id = (this.lastId += 1);
    const member = this.leastBusy();
    const ask = (next: DigestRequest) => member.link.send(next);
    const result = new Promise<FilePass | undefined>((resolve, reject) => {
      // An event with neither `failed` nor `done` resolves with nothing, which `digestFile` takes
      // as the sign to make two passes.
      const settle = (event: DigestEvent) => {
        if ('failed' in event) reject(new DigestError(event.failed));
        else resolve('done' in event ? event.done : undefined);
      };
      // The promise runs this at once, so the job is registered before its request goes out.
      this.jobs.set(id, { member, progress, settle, fail: reject });
    });
    ask(request(id));
    return {
      id,
      result,
      ask,
      stop: () => {
        if (!this.end(id)) return;
        ask({ type: 'drop', id });
      },
    };
  }

  /**
   * Prefers an idle worker, then a new one while there is room, then the one with the fewest jobs.
   * A tie keeps the earlier one: of 2, 1 and 1 jobs the second is taken. The job is counted here,
   * so each call needs one `end`.
   */
  private leastBusy(): Member {
    const idle = this.members.find((member) => member.jobs === 0);
    const member =
      idle ??
      (this.members.length < this.size
        ? this.addMember()
        : this.members.reduce((least, each) => (each.jobs < least.jobs ? each : least)));
    member.jobs += 1;
    member.link.setBusy(true);
    return member;
  }

  private addMember(): Member {
    // The callbacks use `member`, which is declared only below, so they must not run while the
    // link is being built.
    const link = new WorkerLink<DigestRequest, DigestEvent>(
      'digest',
      (events) => {
        for (const event of events) this.receive(event);
      },
      (reason) => this.lose(member, reason),
    );
    const member: Member = { link, jobs: 0 };
    this.members.push(member);
    return member;
  }

  private receive(event: DigestEvent): void {
    const job = this.jobs.get(event.id);
    if (!job) return;
    if ('processed' in event) {
      job.progress?.(event.processed);
      return;
    }
    this.end(event.id);
    job.settle(event);
  }

  private end(id: number): boolean {
    const job = this.jobs.get(id);
    if (!job) return false;
    job.member.jobs -= 1;
    if (job.member.jobs === 0) job.member.link.setBusy(false);
    this.jobs.delete(id);
    return true;
  }

  /** A worker that died takes its jobs with it, never the others. */
  private lose(member: Member, reason: Error): void {
    // A `Map` allows entries to be deleted while it is walked through, as `end` does here.
    for (const [id, job] of this.jobs) {
      if (job.member !== member) continue;
      this.end(id);
      job.fail(new DigestError('unreadable', reason));
    }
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
