import type { ServiceCore } from '../part';
import { Unreadable } from '../readers';
import type { PictureField } from '../store/pictureWords';
import { lacksTextRecognition } from './textRecognition';

const readingOf = { tags: 'pictureTags', text: 'pictureText' } as const;
/** Milliseconds for a picture's first reading. */
const FIRST_TRY = 15_000;

/**
 * Reads the tags of new pictures and the words in them, in the background and one picture at a time.
 * Those that have taken too long before are read beside the others, which don't wait for them. It
 * begins when no file has come for a while, or when somebody searches, and gives way as soon as files
 * come again. What is left to do stands in the store, so a restart goes on with it.
 */
export class PictureReading {
  private readonly running = new Map<string, Promise<void>>();
  private readonly watch: NodeJS.Timeout | undefined;
  private lacksProgram = false;
  private hasSeenProgram = false;
  private isClosed = false;

  /** With an endless `rest` only a search makes it begin. */
  constructor(
    private readonly core: ServiceCore,
    rest: number,
  ) {
    const { pictureWords } = core.store;
    let latest = pictureWords.latestFile();
    const look = () => {
      const before = latest;
      latest = pictureWords.latestFile();
      if (latest === before) void this.readTags().then(() => this.readTexts());
    };
    if (Number.isFinite(rest)) this.watch = setInterval(look, rest).unref();
  }

  /** Takes a moment for each picture; resolves when it has stopped. */
  readTags(): Promise<void> {
    void this.keepReading('tags', true);
    return this.keepReading('tags', false);
  }

  /** Takes seconds for each picture, so nobody waits for it. */
  readTexts(): void {
    if (this.lacksProgram) return;
    void this.keepReading('text', true);
    void this.keepReading('text', false);
  }

  /** Pictures wait for a program that is missing. Once it is installed, their reading can go on. */
  async waitsForProgram(): Promise<boolean> {
    if (this.hasSeenProgram || !this.core.store.pictureWords.hasUnread('text')) return false;
    this.lacksProgram = await lacksTextRecognition();
    this.hasSeenProgram = !this.lacksProgram;
    return this.lacksProgram;
  }

  async close(): Promise<void> {
    this.isClosed = true;
    clearInterval(this.watch);
    await Promise.all(this.running.values());
  }

  private keepReading(field: PictureField, isPutOff: boolean): Promise<void> {
    const name = isPutOff ? `late ${field}` : field;
    const reading =
      this.running.get(name) ??
      this.readAll(field, isPutOff)
        .catch((error: Error) => this.core.log(`Reading pictures stopped: ${error.message}`))
        .finally(() => this.running.delete(name));
    this.running.set(name, reading);
    return reading;
  }

  private async readAll(field: PictureField, isPutOff: boolean): Promise<void> {
    if (this.isClosed) return;
    const { store, blobs, readers } = this.core;
    const { pictureWords, commits } = store;
    const latest = pictureWords.latestFile();
    const wish = { milliseconds: isPutOff ? undefined : FIRST_TRY };
    let last = -1;
    while (!this.isClosed && pictureWords.latestFile() === latest) {
      const next = pictureWords.nextUnread(field, isPutOff, last);
      if (!next) return;
      const { sha } = next;
      last = next.uploader;
      try {
        const words = await blobs.read(sha, (path) => readers.read(wish, readingOf[field], path));
        if (words === undefined) return this.missProgram();
        await commits.run(() => pictureWords.save(field, sha, words));
      } catch (error) {
        if (readers.isClosed) return;
        if (!(error instanceof Unreadable)) throw error;
        // On a busy machine a sound picture runs out of time too.
        await commits.run(() =>
          error.isExcessive ? pictureWords.putOff(field, sha) : pictureWords.save(field, sha, ''),
        );
      }
    }
  }

  private missProgram(): void {
    this.lacksProgram = true;
    this.hasSeenProgram = false;
    this.core.log('Text in pictures is not searched: tesseract with "chi_sim" is not installed');
  }
}
