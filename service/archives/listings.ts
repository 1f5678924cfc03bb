import { within } from '@base/functions';
import {
  resultCodes,
  type ArchiveList,
  type ArchiveListRsp,
  type ArchiveProgressRsp,
} from '@protocol';
import type { Asker } from '../asker';
import type { ServiceCore } from '../part';
import { Unreadable } from '../readers';
import { openParcel } from '../readers/parcel';
import { Refusal } from '../refusal';
import type { DriveFile } from '../store/files';
import type { ArchiveContent } from './archiveContent';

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
  /** By asker and content: nobody waits for the turns of another. */
  private readonly recent = new Map<string, Promise<ArchiveList>>();

  constructor(private readonly core: Reading) {}

  async list(asker: Asker, file: DriveFile): Promise<ArchiveListRsp> {
    const list = await this.listSoon(asker, file);
    return list
      ? { has_got_list: true, list_rsp: list }
      : { has_got_list: false, task_id: LISTING_TASK };
  }

  async progress(asker: Asker, file: DriveFile): Promise<ArchiveProgressRsp> {
    const list = await this.listSoon(asker, file);
    return list
      ? { decompress_status: DecompressStatus.finished, decompress_progress: 100, list_rsp: list }
      : { decompress_status: DecompressStatus.running, decompress_progress: BEGUN };
  }

  private listSoon(asker: Asker, file: DriveFile): Promise<ArchiveList | undefined> {
    const name = `${asker} ${file.sha}`;
    const reading = this.recent.get(name) ?? this.read(name, asker, file.sha);
    return within(reading, PATIENCE);
  }

  private read(name: string, asker: Asker, sha: string): Promise<ArchiveList> {
    const reading = contentOf(this.core, asker, sha);
    const forget = () => void setTimeout(() => this.recent.delete(name), KEPT_FOR).unref();
    this.recent.set(name, reading);
    reading.then(forget, forget);
    return reading;
  }
}

/** Refuses with the reason where there is no listing. */
export async function contentOf(
  { readers, blobs }: Reading,
  asker: Asker,
  sha: string,
): Promise<ArchiveContent> {
  const content = await blobs
    .read(sha, (path) => readers.read(asker, 'archiveContent', { path }))
    .catch(blameArchive);
  if (content === 'locked') throw new Refusal(resultCodes.archiveNamesLocked);
  if (content === 'excessive') throw new Refusal(resultCodes.archiveExcessive);
  return {
    dir_list: await openParcel(content.dir_list),
    file_list: await openParcel(content.file_list),
  };
}

export function blameArchive(error: unknown): never {
  if (!(error instanceof Unreadable)) throw error;
  throw new Refusal(resultCodes[error.isExcessive ? 'archiveExcessive' : 'archiveUnreadable']);
}
