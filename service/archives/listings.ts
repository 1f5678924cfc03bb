import { setTimeout as wait } from 'node:timers/promises';
import { compareNames } from '@base/compareNames';
import {
  resultCodes,
  type ArchiveList,
  type ArchiveListRsp,
  type ArchiveProgressRsp,
} from '@protocol';
import type { ServiceCore } from '../part';
import { Unreadable } from '../readers';
import { Refusal } from '../refusal';
import type { DriveFile } from '../store/files';
import type { ArchiveEntry } from './listArchive';

export const DecompressStatus = { finished: 0, running: 1 } as const;

/** A listing's task is its file: it is begun by whoever asks, also after a restart. */
export const LISTING_TASK = 'listing';

const PATIENCE = 1000;
const KEPT_FOR = 10_000;
/** How far a listing is can't be known, only that it has begun. */
const BEGUN = 30;

type Reading = Pick<ServiceCore, 'readers' | 'blobs'>;

/** Answers what an archive holds, to those who may read its file. */
export class Listings {
  private readonly recent = new Map<string, Promise<ArchiveEntry[]>>();

  constructor(private readonly core: Reading) {}

  async list(file: DriveFile): Promise<ArchiveListRsp> {
    const list = await this.listSoon(file);
    return list
      ? { has_got_list: true, list_rsp: list }
      : { has_got_list: false, task_id: LISTING_TASK };
  }

  async progress(file: DriveFile): Promise<ArchiveProgressRsp> {
    const list = await this.listSoon(file);
    return list
      ? { decompress_status: DecompressStatus.finished, decompress_progress: 100, list_rsp: list }
      : { decompress_status: DecompressStatus.running, decompress_progress: BEGUN };
  }

  private async listSoon(file: DriveFile): Promise<ArchiveList | undefined> {
    const reading = this.recent.get(file.sha) ?? this.read(file);
    const entries = await Promise.race([reading, wait(PATIENCE, undefined, { ref: false })]);
    return entries && listOf(entries);
  }

  private read(file: DriveFile): Promise<ArchiveEntry[]> {
    const reading = entriesOf(this.core, file);
    const forget = () => void setTimeout(() => this.recent.delete(file.sha), KEPT_FOR).unref();
    this.recent.set(file.sha, reading);
    reading.then(forget, forget);
    return reading;
  }
}

/** Refuses with the reason where there is no listing. Only who can `unlock` is asked for a password. */
export async function entriesOf(
  { readers, blobs }: Reading,
  { space, sha }: Pick<DriveFile, 'space' | 'sha'>,
  unlock?: { password?: string },
): Promise<ArchiveEntry[]> {
  const listing = await readers
    .read(space, 'archiveEntries', { path: blobs.path(sha), ...unlock })
    .catch(blameArchive);
  if (listing === 'locked')
    throw new Refusal(resultCodes[unlock ? 'archivePassword' : 'archiveNamesLocked']);
  if (listing === 'excessive') throw new Refusal(resultCodes.archiveExcessive);
  return listing;
}

export function blameArchive(error: unknown): never {
  if (!(error instanceof Unreadable)) throw error;
  throw new Refusal(resultCodes[error.isExcessive ? 'archiveExcessive' : 'archiveUnreadable']);
}

function listOf(entries: ArchiveEntry[]): ArchiveList {
  const placed = (wanted: ArchiveEntry['kind']) =>
    entries
      .filter(({ kind, names }) => kind === wanted && names.length > 0)
      .map(({ names, size }) => ({
        path: `/${names.slice(0, -1).join('/')}`,
        name: names.at(-1)!,
        size,
      }))
      .sort((a, b) => compareNames(a.name, b.name));
  return {
    dir_list: placed('folder').map(({ path, name }) => ({ dir_path: path, dir_name: name })),
    file_list: placed('file').map(({ path, name, size }) => ({
      file_path: path,
      file_name: name,
      file_size: size,
    })),
  };
}
