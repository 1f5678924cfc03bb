/*
 * Receives announced files in blocks over HTTP and brings each from its first block to its place
 * in the store. A request passes through `handle` to `take`, which answers at once, writes the
 * block into a file shared through `withFile`, or starts the end of the upload. At the end the
 * digest is compared with the announced one, the content becomes a blob and a commit records it.
 * Two maps keyed by check key coordinate parallel requests: `openFiles` for files being written
 * and `ends` for uploads being finished. An upload's refusal travels as a `retcode` in a 200
 * answer.
 */
import { mkdirSync, readdirSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { FileDigests } from '@base/digest';
import { resultCodes, resultText } from '@protocol';
import { answerJson, HttpError } from '../http/bodies';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import type { Upload } from '../store/uploads';
import { endPictureUpload, endUpload } from './arrival';
import type { BlobStore } from './blobStore';
import { BlockBuffers } from './blockBuffers';
import { contentOf, type Content } from './contentFiles';
import { lacksDiskRoom } from './diskRoom';
import { IncomingFile } from './incomingFile';
import { LateMd5 } from './lateMd5';

export const blockSize = 1 << 20;
/** So long does an unfinished one wait for its next block. */
export const LIFETIME_OF_UPLOADS = 24 * 60 * 60 * 1000;

/**
 * A file that no request is using is closed after this minute; the next block opens it again.
 */
const IDLE_TIME = 60_000;

interface Answer {
  /** Bytes stored from the start on without a gap; the whole size once the file stands. */
  processed: number;
  /**
   * A refusal comes with `processed` 0, which doesn't mean that nothing is stored.
   */
  retcode: number;
  retmsg: string;
  /** What became of it, once the file stands. */
  file?: object;
}

interface OpenFile {
  /**
   * A promise, so that a request arriving while the file is still being opened waits for the same
   * one instead of opening it twice.
   */
  file: Promise<IncomingFile>;
  requests: number;
  idle?: NodeJS.Timeout;
}

/** `POST /upload`: takes the blocks of announced files and puts complete ones into their folders. */
export class UploadRoad {
  private readonly folder: string;
  private readonly digests = new FileDigests(4);
  private readonly buffers = new BlockBuffers(blockSize);
  private readonly lateMd5: LateMd5;
  private readonly openFiles = new Map<string, OpenFile>();
  /**
   * Holds an entry only while an upload is ending; afterwards the store's record of finished
   * uploads answers.
   */
  private readonly ends = new Map<string, Promise<Answer>>();

  constructor(
    private readonly core: ServiceCore,
    private readonly blobs: BlobStore,
  ) {
    this.lateMd5 = new LateMd5(core);
    this.folder = join(core.dataFolder, 'incoming');
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
  }

  async handle(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    if (request.method !== 'POST') throw new HttpError(405, 'Only POST is understood here');
    const offset = Number(url.searchParams.get('offset') ?? 0);
    // A missing or empty offset counts as 0, while `abc`, `1.5` and `-1` are turned away.
    if (!Number.isSafeInteger(offset) || offset < 0) throw new HttpError(400, 'No such offset');
    const checkKey = url.searchParams.get('check_key') ?? '';
    const uin = Number(url.searchParams.get('uin'));
    const isAwaited = this.core.store.uploads.find(checkKey)?.uin === uin;
    const take = (block: Buffer) => this.take(checkKey, uin, offset, block);
    // The body is taken into a buffer only for an upload of this user. `take` looks the upload up
    // again, since it may have ended while the body arrived.
    const answer = isAwaited ? this.buffers.withBody(request, take) : take(Buffer.alloc(0));
    answerJson(response, 200, await answer);
  }

  /** Drops what has come of uploads that nobody wants any more. */
  drop(checkKeys: string[]): void {
    for (const checkKey of checkKeys) {
      this.closeFile(checkKey)
        // One at its end may still write the file.
        .then(() => this.ends.get(checkKey))
        .then(() => IncomingFile.remove(this.pathOf(checkKey)))
        .catch((error: Error) => this.core.log(`An upload can't be removed: ${error.message}`));
    }
  }

  /** Drops what has come of uploads that are no more: their time has ended, or their folder is gone. */
  tidy(): void {
    const { uploads } = this.core.store;
    // The part before the first dot is the check key, so several files of one upload count once.
    const checkKeys = new Set(readdirSync(this.folder).map((name) => name.split('.')[0]));
    this.drop([...checkKeys].filter((checkKey) => !uploads.find(checkKey)));
    this.lateMd5.addMissing();
  }

  async close(): Promise<void> {
    // Files first: they were opened with `digests`, which is closed after them.
    await Promise.all([...this.openFiles.keys()].map((checkKey) => this.closeFile(checkKey)));
    await Promise.all([this.digests.close(), this.lateMd5.close()]);
  }

  /** An empty block only asks how much is there. */
  async take(checkKey: string, uin: number, offset: number, block: Buffer): Promise<Answer> {
    const { uploads } = this.core.store;
    const upload = uploads.find(checkKey);
    const isOwn = upload?.uin === uin;
    if (!upload || !isOwn) return this.outcome(checkKey, uin);
    const ending = this.ends.get(checkKey);
    if (ending) return ending;
    // With a size of 1,500,000, a block at 1,048,576 may hold up to 451,424 bytes.
    if (offset + block.length > upload.size) return refused(resultCodes.uploadMismatch);
    // A mere question still gets its answer when the disk is full.
    if (block.length > 0 && lacksDiskRoom(this.folder, block.length))
      return refused(resultCodes.serviceDiskFull);
    if (this.hasLostFolder(upload)) return refused(resultCodes.folderGone);
    // A question renews the time as well; a request refused above doesn't.
    uploads.renew(upload, LIFETIME_OF_UPLOADS);
    // The size check above leaves 0 as the only possible offset here. An upload of size 0 ends
    // this way on an empty block, without a file being opened.
    if (block.length === upload.size && !this.openFiles.has(checkKey)) {
      return this.endOnce(upload, () => this.takeWhole(upload, block));
    }
    return this.withFile(upload, async (file) => {
      if (block.length > 0) await file.write(block, offset);
      // `processed` stops at the first gap: if the second block comes before the first, it is
      // still 0. When parallel blocks complete the file together, more than one can get past this
      // line, and `endOnce` lets them share one end.
      if (file.processed < upload.size) return stored(file.processed);
      return this.endOnce(upload, async () => {
        const sha = await file.digest();
        if (!sha) return this.outcome(checkKey, uin);
        // This also takes the file out of `openFiles`, so that `withFile` starts no idle timer for
        // it.
        await this.closeFile(checkKey);
        return this.finish(upload, { sha, md5: '' }, () => this.blobs.adopt(file.path, sha));
      });
    });
  }

  /** Of an upload that is no more. */
  private outcome(checkKey: string, uin: number): Answer {
    const finished = this.core.store.uploads.finished(checkKey, uin);
    return finished ? stored(finished.size, finished.file) : refused(resultCodes.uploadGone);
  }

  /** At its end a large file would be refused after hours. What replaces another may follow that one. */
  private hasLostFolder({ folder: id, replaced }: Upload): boolean {
    const { folders } = this.core.store;
    const folder = replaced ? undefined : folders.byId(id);
    // One recycled folder anywhere on the path is enough; an id that isn't found doesn't count as
    // lost.
    return folder !== undefined && folders.path(folder).some(({ recycled }) => recycled !== null);
  }

  /** A file of one block is checked before it is written at all, and then at once in its place. */
  private takeWhole(upload: Upload, bytes: Buffer): Promise<Answer> {
    const content = contentOf(bytes);
    return this.finish(upload, content, async () => {
      const letGo = await this.blobs.bring(bytes, content.sha);
      letGo();
    });
  }

  /** Requests that ask about an upload while it ends all get its end. */
  private endOnce(upload: Upload, end: () => Promise<Answer>): Promise<Answer> {
    const { check_key: checkKey } = upload;
    const known = this.ends.get(checkKey);
    if (known) return known;
    // `end` starts before the entry is set, yet the entry can't be deleted too early, as `finally`
    // runs in a later microtask. The `catch` turns a failure into an answer, so all who wait get
    // `serviceFault` and not a rejection.
    const ending = end()
      .catch((error: Error) => {
        this.core.log(`An upload of ${upload.size} bytes failed at its end: ${error.stack}`);
        return refused(resultCodes.serviceFault);
      })
      .finally(() => this.ends.delete(checkKey));
    this.ends.set(checkKey, ending);
    return ending;
  }

  /**
   * Compares, places and commits, in this order. The blob is held from before it is placed until
   * the commit is through, so the hold spans the gap between the content's arrival and its record.
   */
  private async finish(
    upload: Upload,
    { sha, md5 }: Pick<Content, 'sha' | 'md5'>,
    place: () => Promise<void>,
  ): Promise<Answer> {
    const { store } = this.core;
    const path = this.pathOf(upload.check_key);
    const giveUp = (code: number) => {
      store.uploads.remove(upload.check_key);
      IncomingFile.remove(path);
      return refused(code);
    };
    if (sha !== upload.sha) return giveUp(resultCodes.uploadMismatch);
    const { letGo } = this.blobs.hold(sha);
    try {
      await place();
      // After an upload in one whole block, blocks from earlier requests may still lie here.
      IncomingFile.remove(path);
      const endOfKind = upload.name ? endUpload : endPictureUpload;
      const end = await store.commits.run(() => endOfKind(this.core, upload, md5));
      this.lateMd5.add(sha);
      if (end instanceof Refusal) return refused(end.code);
    } catch (error) {
      // A thrown refusal drops the upload with its file, while one returned by the commit is only
      // passed on. Other errors go to `endOnce`, and the upload isn't removed here.
      if (error instanceof Refusal) return giveUp(error.code);
      throw error;
    } finally {
      letGo();
    }
    return stored(upload.size, store.uploads.finished(upload.check_key, upload.uin)?.file);
  }

  private async withFile(
    upload: Upload,
    work: (file: IncomingFile) => Promise<Answer>,
  ): Promise<Answer> {
    const { check_key: checkKey, size } = upload;
    // No await lies between this look-up and the new entry, so parallel requests share one
    // opening.
    const open = this.openFiles.get(checkKey) ?? {
      file: IncomingFile.open(this.pathOf(checkKey), size, this.digests),
      requests: 0,
    };
    this.openFiles.set(checkKey, open);
    // A failed opening must not stay in the map, or later requests would fail with it.
    open.file.catch(() => this.openFiles.delete(checkKey));
    clearTimeout(open.idle);
    open.requests += 1;
    try {
      // The await keeps `catch` and `finally` in force until the work is done.
      return await work(await open.file);
    } catch (error) {
      this.core.log(`A block could not be stored: ${(error as Error).stack}`);
      return refused(resultCodes.serviceFault);
    } finally {
      open.requests -= 1;
      // The entry may have been closed, or replaced by a newer one, during the work; then it gets
      // no timer.
      if (open.requests === 0 && this.openFiles.get(checkKey) === open) {
        open.idle = setTimeout(() => void this.closeFile(checkKey), IDLE_TIME);
        open.idle.unref();
      }
    }
  }

  private async closeFile(checkKey: string): Promise<void> {
    const open = this.openFiles.get(checkKey);
    if (!open) return;
    // Out of the map before anything is awaited: a second call returns at once, and a new request
    // opens the file anew.
    this.openFiles.delete(checkKey);
    clearTimeout(open.idle);
    await open.file.then((file) => file.close()).catch(() => {});
  }

  private pathOf(checkKey: string): string {
    return join(this.folder, checkKey);
  }
}

function stored(processed: number, file?: object): Answer {
  return { processed, retcode: resultCodes.done, retmsg: '', file };
}

function refused(code: number): Answer {
  return { processed: 0, retcode: code, retmsg: resultText(code) };
}
