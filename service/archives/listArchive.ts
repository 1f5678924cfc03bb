import { decodeText } from '../contents/decodeText';
import { fittedName } from '../store/names';
import { Locked, runArchiveProgram, type Archive } from './archiveProgram';

const MOST_ENTRIES = 100_000;
const LONGEST_LISTING = 96 * 1024 * 1024;

export interface ArchiveEntry {
  /** Links, devices and whatever would lie outside the archive's top are `unsafe`. */
  kind: 'file' | 'folder' | 'unsafe';
  /** From the top down, as names of the drive. */
  names: string[];
  size: number;
  /** Unix milliseconds; none where the archive doesn't tell. */
  modified?: number;
  /** Its path as the archive program knows it, a character a byte. */
  rawName: string;
}

export type NoListing = 'locked' | 'excessive';
type Listing = ArchiveEntry[] | NoListing;

class Excessive extends Error {}

/** The entries of a zip, 7z or rar archive in their order. Rejects for other files. */
export async function listArchive(archive: Archive, only?: string[]): Promise<Listing> {
  let text = '';
  const onOutput = (bytes: Uint8Array) => {
    text += Buffer.from(bytes).toString('latin1');
    if (text.length > LONGEST_LISTING) throw new Excessive();
  };
  try {
    await runArchiveProgram(archive, { command: ['l', '-slt', '-ba'], only, onOutput });
  } catch (error) {
    if (error instanceof Locked) return 'locked';
    if (error instanceof Excessive) return 'excessive';
    throw error;
  }
  const records = text.split(/^(?=Path = )/m).filter((record) => record.startsWith('Path = '));
  return records.length > MOST_ENTRIES ? 'excessive' : records.map(entryOf);
}

function entryOf(record: string): ArchiveEntry {
  const field = (name: string) => new RegExp(`^${name} = (.*)`, 'm').exec(record)?.[1] ?? '';
  const rawName = field('Path');
  const separator = /^(FAT|NTFS|VFAT)$/.test(field('Host OS')) ? /[/\\]/ : '/';
  const steps = decodeName(rawName)
    .split(separator)
    .filter((step) => step !== '' && step !== '.');
  const attributes = field('Attributes');
  const isFolder = field('Folder') === '+' || /^[A-Z]*D/.test(attributes);
  const isSpecial =
    /(^| )[lcbps][-r][-w]/.test(attributes) || field('(?:Symbolic|Hard) Link') !== '';
  const isUnsafe = isSpecial || steps.includes('..') || (steps.length === 0 && !isFolder);
  return {
    kind: isUnsafe ? 'unsafe' : isFolder ? 'folder' : 'file',
    names: steps.map(fittedName),
    size: isFolder ? 0 : Number(field('Size')),
    modified: Date.parse(field('Modified')) || undefined,
    rawName,
  };
}

/** Older programs write names in the coding of their system, and don't say which that is. */
function decodeName(rawName: string): string {
  return decodeText(Buffer.from(rawName, 'latin1')) ?? rawName;
}
