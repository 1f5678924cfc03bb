import { closeSync, readSync } from 'node:fs';
import { fingerprintOf } from '@base/digest';
import { openChosen } from '@base/openChosen';
import {
  isPassing,
  overChannels,
  Persistence,
  SpeedMeter,
  TransferError,
  type ConnectionPool,
} from '../transfer';
import { uploadFailures } from './codes';
import type { UploadOrder } from './messages';
import type { Portions } from './portions';

/** What the service says about an upload: bytes stored from the start on without a gap. */
interface Answer {
  processed: number;
  retcode: number;
  retmsg: string;
  /** What became of the file, once it is complete. */
  file?: object;
}

/** Longest silence in milliseconds before a line counts as dead. */
const PATIENCE = 60_000;
/** Bytes a millisecond in which the service checks the whole file, when all of it is there. */
const SLOWEST_CHECK = 20_000;
/** A service that restarts may have lost the latest blocks: they are sent again, but not for ever. */
const MOST_ROUNDS = 10;

/** Sends one file, from what the service already has to its word that the file is complete. */
export class FileUpload {
  processed = 0;
  /** The service can't be reached for now. */
  isCutOff = false;
  readonly speed = new SpeedMeter();
  readonly extraSpeed = new SpeedMeter();
  private readonly descriptor: number;
  private readonly size: number;
  private readonly fingerprint: string;
  private readonly stopped = new AbortController();
  private position = 0;
  private isComplete = false;
  private made: object = {};

  constructor(
    private readonly order: UploadOrder,
    private readonly connections: ConnectionPool,
    private readonly portions: Portions,
  ) {
    this.descriptor = open(order.path);
    const { size, fingerprint } = fingerprintOf(this.descriptor);
    this.size = size;
    this.fingerprint = order.fingerprint ?? fingerprint;
  }

  /** Answers the service's record of the file as JSON text. */
  async run(): Promise<string> {
    try {
      this.checkUnchanged();
      const isOnePortion =
        this.size > 0 && this.size <= Math.min(this.order.blockSize, this.portions.size);
      if (!isOnePortion) await this.askWhatIsStored();
      for (let round = 0; !this.isComplete; round += 1) {
        if (round === MOST_ROUNDS) throw uploadFailures.unexpected();
        await this.sendBlocks();
        if (!this.isComplete) await this.askWhatIsStored();
      }
      return JSON.stringify(this.made);
    } finally {
      closeSync(this.descriptor);
    }
  }

  /** What the service has so far stays there for a later upload. */
  stop(): void {
    this.stopped.abort();
  }

  private async askWhatIsStored(): Promise<void> {
    const { stored } = await this.post(0, Buffer.alloc(0));
    this.position = this.processed = stored;
  }

  private async sendBlocks(): Promise<void> {
    const { channels, extraChannels, blockSize } = this.order;
    const blocks = Math.ceil((this.size - this.position) / blockSize);
    const count = Math.min(blocks, Math.max(1, channels) + extraChannels);
    await overChannels(count, async (failed, index) => {
      const buffer = Buffer.allocUnsafeSlow(Math.min(blockSize, this.size));
      while (!failed.aborted && this.position < this.size) {
        const from = this.position;
        const block = buffer.subarray(0, Math.min(buffer.length, this.size - from));
        this.position += block.length;
        await this.sendBlock(from, block, index >= channels);
      }
    });
  }

  private async sendBlock(from: number, block: Buffer, isExtra: boolean): Promise<void> {
    const read = readSync(this.descriptor, block, 0, block.length, from);
    this.checkUnchanged();
    if (read !== block.length) throw uploadFailures.fileChanged();
    for (let place = from; place < from + block.length;) {
      const { stored, sent } = await this.post(place, block.subarray(place - from));
      // After a loss, bytes beyond the gap are often there: they need not be sent again.
      place = Math.max(place + sent, stored);
      this.position = Math.max(this.position, stored);
      this.processed = Math.min(this.size, Math.max(stored, this.processed + sent));
      this.speed.add(sent);
      if (isExtra) this.extraSpeed.add(sent);
    }
  }

  private checkUnchanged(): void {
    if (fingerprintOf(this.descriptor).fingerprint !== this.fingerprint) {
      throw uploadFailures.fileChanged();
    }
  }

  /**
   * Sends as much of the bytes as the line takes at a time. Answers how many that were, and how many the
   * service has from the start on. Without any it only asks.
   */
  private async post(from: number, bytes: Buffer): Promise<{ stored: number; sent: number }> {
    const persistence = new Persistence(this.stopped.signal);
    for (;;) {
      const portion = bytes.subarray(0, this.portions.size);
      const start = performance.now();
      try {
        // The first silence may be a dead line's. If a new connection is silent too, the file is being checked.
        const mayBeChecked = persistence.hasFailed && (!bytes.length || this.position >= this.size);
        const patience = PATIENCE + (mayBeChecked ? this.size / SLOWEST_CHECK : 0);
        const { processed, retcode, retmsg, file } = await this.request(from, portion, patience);
        this.portions.took(performance.now() - start, portion.length);
        this.isCutOff = false;
        if (retcode !== 0) throw new TransferError(retcode, retmsg);
        if (processed === this.size) this.isComplete = true;
        if (file) this.made = file;
        return { stored: processed, sent: portion.length };
      } catch (error) {
        this.portions.failed(performance.now() - start);
        this.isCutOff ||= persistence.hasFailed;
        await persistence.failed(error);
      }
    }
  }

  private request(from: number, block: Buffer, patience: number): Promise<Answer> {
    const { server, checkKey, uin } = this.order;
    const query = new URLSearchParams({ check_key: checkKey, uin: `${uin}`, offset: `${from}` });
    return this.connections.use(server, this.stopped.signal, async (connection) => {
      const answer: Buffer[] = [];
      const { status } = await connection.send(
        {
          method: 'POST',
          path: `/upload?${query}`,
          headers: { 'Content-Type': 'application/octet-stream' },
          body: block,
          patience,
        },
        (part) => answer.push(Buffer.from(part)),
      );
      if (status >= 400 && !isPassing(status)) throw uploadFailures.refused(status);
      if (status !== 200) throw new Error(`Status ${status}`);
      return JSON.parse(Buffer.concat(answer).toString('utf8')) as Answer;
    });
  }
}

function open(path: string): number {
  try {
    return openChosen(path);
  } catch {
    throw uploadFailures.cannotRead();
  }
}
