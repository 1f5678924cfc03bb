/*
 * Appends text to a log file in batches and renames it to a numbered one before it would outgrow
 * its limit. `write` only gathers lines; a timer, or `close`, passes them to a chain of writes
 * that run one after another. On exit, when nothing asynchronous runs any more, the rest is
 * written synchronously.
 */
import { appendFileSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { appendFile } from 'node:fs/promises';
import { dirname } from 'node:path';

const KEPT_FILES = 5;
const GATHERING_TIME = 100;

/**
 * A text file that starts anew when it has grown too large: "name.log" becomes "name.1.log".
 * Lines are gathered and written together; what is left when the process ends is written then.
 */
export class RollingFile {
  private lines_: string[] = [];
  private size_ = 0;
  private opened_ = false;
  private timer_: NodeJS.Timeout | undefined;
  private writing_: Promise<void> = Promise.resolve();

  constructor(
    private readonly path: string,
    private readonly largest: number,
  ) {
    process.once('exit', () => this.writeRest_());
  }

  write(line: string): void {
    this.lines_.push(line);
    // One timer serves all lines of a batch. It doesn't keep the process alive, since the exit
    // handler takes what is left.
    this.timer_ ??= setTimeout(() => void this.flush_(), GATHERING_TIME).unref();
  }

  async close(): Promise<void> {
    await this.flush_();
  }

  private flush_(): Promise<void> {
    clearTimeout(this.timer_);
    this.timer_ = undefined;
    // Joining the chain keeps batches in order and two from rolling the file at once. The catch
    // leaves the chain resolved, so later batches still get their turn after a failure.
    this.writing_ = this.writing_.then(() => this.writeGathered_()).catch(reportOnce);
    return this.writing_;
  }

  private async writeGathered_(): Promise<void> {
    const text = this.take_();
    if (!text) return;
    this.makeRoom_(text);
    await appendFile(this.fileName_(), text);
  }

  private writeRest_(): void {
    const text = this.take_();
    if (!text) return;
    try {
      this.makeRoom_(text);
      appendFileSync(this.fileName_(), text);
    } catch (error) {
      reportOnce(error);
    }
  }

  private take_(): string {
    // Taking and emptying happen without a pause between, so no line is written twice or lost to a
    // `write` in the meantime.
    const text = this.lines_.join('');
    this.lines_ = [];
    return text;
  }

  private makeRoom_(text: string): void {
    if (!this.opened_) this.open_();
    const length = Buffer.byteLength(text);
    // With a limit of 100, a file of 90 rolls before a text of 20. An empty file takes even a text
    // above the limit.
    if (this.size_ > 0 && this.size_ + length > this.largest) this.roll_();
    this.size_ += length;
  }

  private open_(): void {
    mkdirSync(dirname(this.path), { recursive: true });
    this.size_ = statSync(this.fileName_(), { throwIfNoEntry: false })?.size ?? 0;
    this.opened_ = true;
  }

  private roll_(): void {
    rmSync(this.fileName_(KEPT_FILES), { force: true });
    // From the highest number down, so that no rename hits a file still to be moved: 4 becomes 5,
    // and at last "name.log" becomes "name.1.log".
    for (let number = KEPT_FILES - 1; number >= 0; number--) {
      if (!statSync(this.fileName_(number), { throwIfNoEntry: false })) continue;
      renameSync(this.fileName_(number), this.fileName_(number + 1));
    }
    this.size_ = 0;
  }

  private fileName_(number = 0): string {
    return number === 0 ? `${this.path}.log` : `${this.path}.${number}.log`;
  }
}

let reported = false;

/** A log that can't be written must not end the client, nor fill its output. */
function reportOnce(error: unknown): void {
  if (reported) return;
  reported = true;
  console.error(`the log can't be written: ${String(error)}`);
}
