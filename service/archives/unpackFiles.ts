/*
 * Unpacks chosen entries by cutting the archive program's one continuous output at the sizes the
 * listing gives. `unpackFiles` reads the listing left in the folder, settles whether the program
 * can be asked for the wanted names alone, and lays out a stretch for each entry it expects in the
 * output. `OutputCutter` walks these in order, writing or skipping bytes, so listing and output
 * must agree in order and size.
 */
import { closeSync, futimesSync, openSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { inSeconds } from '@base/fileDate';
import { checkDiskRoom } from '../transfer/diskRoom';
import { reportProgress } from '../readers/progress';
import { Refusal } from '../refusal';
import { Locked, runArchiveProgram, type Archive } from './archiveProgram';
import { listArchive, type ArchiveEntry } from './listArchive';
import { LISTING_FILE } from './planUnpacking';

/** An entry's place in the archive program's output; `path` is where it is wanted. */
interface Stretch extends Pick<ArchiveEntry, 'size' | 'modified'> {
  path?: string;
}

/**
 * Writes the entries with the wanted numbers into the folder, each under its number and never longer
 * than it is listed. They are whole only when it answers "done".
 */
export async function unpackFiles(
  archive: Archive,
  numbers: number[],
  folder: string,
): Promise<'done' | 'locked' | 'diskFull'> {
  const entries = JSON.parse(readFileSync(join(folder, LISTING_FILE), 'utf8')) as ArchiveEntry[];
  const wanted = new Set(numbers);
  const only = await namesToAskFor(archive, entries, wanted);
  // `number` is the index in the whole listing, which is what the plan's numbers mean. An entry
  // that is output but not wanted keeps its stretch, without a path, so that its bytes are counted
  // off.
  const stretches = entries.flatMap(({ size, modified, rawName }, number): Stretch[] => {
    if (only && !only.has(rawName)) return [];
    return [
      { size, modified, path: wanted.has(number) ? join(folder, String(number)) : undefined },
    ];
  });
  const cutter = new OutputCutter(folder, stretches);
  try {
    await runArchiveProgram(archive, {
      command: ['x', '-so'],
      only: only && [...only],
      onOutput: (bytes) => cutter.write(bytes),
    });
    cutter.end();
    return 'done';
  } catch (error) {
    if (error instanceof Locked) return 'locked';
    if (error instanceof Refusal) return 'diskFull';
    throw error;
  } finally {
    cutter.close();
  }
}

/** Nothing when all is wanted, or when the program doesn't find just these by their names. */
async function namesToAskFor(archive: Archive, entries: ArchiveEntry[], wanted: Set<number>) {
  if (entries.every(({ kind }, number) => kind === 'folder' || wanted.has(number)))
    return undefined;
  const names = new Set([...wanted].map((number) => entries[number].rawName));
  const found = await listArchive(archive, [...names]).catch(() => undefined);
  // Entries may share a raw name, and then asking for one brings them all. The comparison below
  // also covers order and sizes, on which the cutting depends.
  const expected = entries.filter(({ rawName }) => names.has(rawName));
  return JSON.stringify(found) === JSON.stringify(expected) ? names : undefined;
}

/** Cuts the contents, which come one behind the other, into their files. */
class OutputCutter {
  private readonly total: number;
  private written = 0;
  private next = 0;
  private left = 0;
  private file?: number;
  private modified?: number;

  constructor(
    private readonly folder: string,
    private readonly stretches: Stretch[],
  ) {
    this.total = stretches.reduce((sum, { size }) => sum + size, 0);
  }

  write(bytes: Uint8Array): void {
    this.written += bytes.length;
    if (this.written > this.total) throw new Error('The archive holds more than it lists');
    for (let rest = bytes; rest.length > 0;) {
      // A loop, as stretches of size 0 take no bytes. With sizes 3, 0 and 4, a chunk of 5 puts 3
      // bytes in the first, passes the second and puts 2 in the third, leaving 2.
      while (this.left === 0) this.openNext();
      const piece = rest.subarray(0, this.left);
      if (this.file !== undefined) {
        checkDiskRoom(this.folder, piece.length);
        writeFileSync(this.file, piece);
      }
      this.left -= piece.length;
      rest = rest.subarray(piece.length);
    }
    reportProgress(this.written / (this.total || 1));
  }

  end(): void {
    if (this.written < this.total) throw new Error('The archive holds less than it lists');
    // No byte arrives to open empty entries at the end, yet wanted ones need their file too.
    while (this.next < this.stretches.length) this.openNext();
  }

  close(): void {
    if (this.file === undefined) return;
    // Done last, because a later write would change the time again.
    if (this.modified) futimesSync(this.file, new Date(), inSeconds(this.modified));
    closeSync(this.file);
    this.file = undefined;
  }

  private openNext(): void {
    this.close();
    const { size, modified, path } = this.stretches[this.next++];
    this.left = size;
    this.modified = modified;
    if (path) this.file = openSync(path, 'w', 0o600);
  }
}
