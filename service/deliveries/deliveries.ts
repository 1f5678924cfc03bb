import { createWriteStream, rmSync, type WriteStream } from 'node:fs';
import { utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { inSeconds } from '@base/fileDate';
import { isFileDate, resultCodes } from '@protocol';
import { checkSpace } from '../commands/access';
import type { Actor } from '../commands/command';
import { LARGEST_FILE } from '../commands/limits';
import { freshFolder } from '../freshFolder';
import type { ServiceCore } from '../part';
import { Refusal } from '../refusal';
import { newKey } from '../store/keys';
import { fittedName } from '../store/names';
import { checkDiskRoom } from '../transfer/diskRoom';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';

/** What a visitor says of a file before its bytes come. */
export interface Announcement {
  name: string;
  size: number;
  /** Unix milliseconds. */
  modified: number;
  sender: string;
}

/** A folder that takes files now. Visitors add to it in the name of somebody who may. */
export interface Destination {
  folder: Folder;
  actor: Actor;
  /** The name under which a file of this sender is recorded; the actor's when missing. */
  giver?(sender: string): string | undefined;
  /** The file is there; what this writes is written with it. */
  arrived(file: DriveFile, sender: string): void;
}

/** Refuses once the folder takes no more. It is asked again with every piece. */
export type FindDestination = () => Destination;

interface Delivery extends Announcement {
  id: string;
  find: FindDestination;
  space: number;
  path: string;
  received: number;
  /** It is whole and on its way into its folder. */
  isEntering: boolean;
  isDone: boolean;
  begun: number;
  lastHeard: number;
  /** Pieces are written one after the other, also a repeated one whose first try still hangs. */
  turn: Promise<unknown>;
  /** How many are being written or wait for their turn. */
  pieces: number;
  reading?: Readable;
  writing?: WriteStream;
}

const MOST_AT_ONCE = 200;
/** Files take room in a folder's list even when they are empty. */
const MOST_IN_FOLDER = 20_000;
/** So long does whoever sends keep their place, however slow they are. */
const HEAD_START = 10_000;
const PATIENCE = 10 * 60 * 1000;

/**
 * Visitors' files on their way into folders that take them. They come piece by piece, so that a broken
 * connection costs one piece. Only bytes that have come take room: announcing blocks nobody.
 */
export class Deliveries {
  private readonly all = new Map<string, Delivery>();
  private readonly folder: string;

  constructor(private readonly core: ServiceCore) {
    this.folder = freshFolder(core.dataFolder, 'collected');
  }

  /** Answers the id under which the pieces come. */
  async begin(find: FindDestination, file: Announcement): Promise<string> {
    const destination = find();
    if (file.size > LARGEST_FILE) throw new Refusal(resultCodes.fileTooLarge);
    const { id: folder, space } = destination.folder;
    if (this.core.store.files.count(folder) >= MOST_IN_FOLDER) {
      throw new Refusal(resultCodes.tooManyItems, '文件夹已满，请联系对方清理');
    }
    this.dropForgotten();
    this.checkFits(destination, file.size);
    this.makePlaceIn(space);
    const id = newKey();
    const path = join(this.folder, id);
    const begun = this.core.now();
    const progress = { received: 0, pieces: 0, isEntering: false, isDone: false };
    const delivery = { ...file, ...progress, begun, lastHeard: begun, turn: Promise.resolve() };
    this.all.set(id, { ...delivery, id, find, space, path });
    await writeFile(path, '', { mode: 0o600 });
    return id;
  }

  /** Takes `length` bytes that belong at `offset`. With the last ones the file is in its folder. */
  async receive(id: string, offset: number, length: number, piece: Readable): Promise<void> {
    const delivery = this.all.get(id);
    if (!delivery) throw new Refusal(resultCodes.uploadGone);
    breakOff(delivery, 'The piece comes again');
    const writing = delivery.turn.then(() => this.write(delivery, offset, length, piece));
    delivery.turn = writing.catch((error: unknown) => error instanceof Refusal && this.drop(id));
    delivery.pieces += 1;
    await writing.finally(() => {
      delivery.pieces -= 1;
      delivery.lastHeard = this.core.now();
    });
  }

  dropForgotten(): void {
    for (const [id, { lastHeard, pieces }] of this.all) {
      if (lastHeard + PATIENCE < this.core.now() && pieces === 0) this.drop(id);
    }
  }

  private async write(delivery: Delivery, offset: number, length: number, piece: Readable) {
    if (delivery.isDone) return;
    const { id, path, size, received } = delivery;
    if (!this.all.has(id)) throw new Refusal(resultCodes.uploadGone);
    if (offset > received || offset + length > size) throw new Refusal(resultCodes.badRequest);
    this.checkFits(delivery.find(), size - received);
    delivery.reading = piece;
    delivery.writing = createWriteStream(path, { flags: 'r+', start: offset });
    try {
      await pipeline(piece, delivery.writing);
    } finally {
      delivery.reading = delivery.writing = undefined;
    }
    delivery.received = Math.max(received, offset + length);
    if (delivery.received === size) await this.finish(delivery);
  }

  private async finish(delivery: Delivery): Promise<void> {
    const { actor, folder, giver } = delivery.find();
    delivery.isEntering = true;
    try {
      const { path, modified } = delivery;
      if (isFileDate(modified)) await utimes(path, new Date(), inSeconds(modified));
      await this.core.intake.take(actor, {
        path,
        folderKey: folder.key,
        name: fittedName(delivery.name),
        batch: folder.key,
        giver: giver?.(delivery.sender),
        alongside: (file) => delivery.find().arrived(file, delivery.sender),
      });
      delivery.isDone = true;
    } finally {
      delivery.isEntering = false;
    }
  }

  private checkFits({ actor, folder }: Destination, missing: number): void {
    const waiting = this.unfinishedIn(folder.space).reduce((sum, each) => sum + each.received, 0);
    checkSpace(actor, folder, waiting + missing);
    checkDiskRoom(this.folder, missing);
  }

  /** The slowest yields, the oldest first: connections that are held open shut nobody out. */
  private makePlaceIn(space: number): void {
    const unfinished = this.unfinishedIn(space);
    if (unfinished.length < MOST_AT_ONCE) return;
    const now = this.core.now();
    const paceOf = ({ received, writing, begun }: Delivery) =>
      (received + (writing?.bytesWritten ?? 0)) / Math.max(1, now - begun);
    const yielding = unfinished.filter(
      ({ pieces, begun, isEntering }) => !isEntering && (pieces === 0 || begun + HEAD_START < now),
    );
    if (yielding.length === 0) throw new Refusal(resultCodes.inboxBusy);
    this.drop(yielding.reduce((slow, each) => (paceOf(each) < paceOf(slow) ? each : slow)).id);
  }

  private unfinishedIn(space: number): Delivery[] {
    return [...this.all.values()].filter((each) => each.space === space && !each.isDone);
  }

  private drop(id: string): void {
    const delivery = this.all.get(id);
    if (delivery) breakOff(delivery, 'The upload is given up');
    this.all.delete(id);
    rmSync(join(this.folder, id), { force: true });
  }
}

/** Without an error, the writing of a piece that was fully received would never end. */
function breakOff({ reading }: Delivery, reason: string): void {
  reading?.destroy(new Error(reason));
}
