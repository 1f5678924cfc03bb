import { chmod, lstat } from 'node:fs/promises';
import { FileDigests } from '@base/digest';
import { Library } from '@base/fileKinds';
import { isFileDate, resultCodes } from '@protocol';
import { checkSpace, requireFolder } from '../commands/access';
import type { Actor } from '../commands/command';
import { LARGEST_FILE } from '../commands/limits';
import { checkRoom } from '../commands/room';
import { Unreadable, type Readers } from '../readers';
import { Refusal } from '../refusal';
import { remembered } from '../rights';
import type { DriveFile, MediaDetails, NewFile } from '../store/files';
import { newKey } from '../store/keys';
import { libraryOf } from '../store/libraries';
import { checkName } from '../store/names';
import type { Upload } from '../store/uploads';
import { endUpload, type Arrival } from './arrival';
import type { BlobStore } from './blobStore';

/** So long does a crash in the middle of it keep the file's space taken. */
const LIFETIME = 60 * 60 * 1000;

export interface LocalFile extends Arrival {
  /** A regular file below the data folder. It is moved, not copied, and keeps its date. */
  path: string;
  folderKey: string;
  /** A taken one gets a number. */
  name: string;
  /** Files of one batch are one entry of the activity. */
  batch?: string;
}

/** Takes files that the service made or fetched itself into a folder, under the rules of an upload. */
export class Intake {
  private readonly digests = new FileDigests(2);

  constructor(
    private readonly blobs: BlobStore,
    private readonly readers: Readers,
    private readonly now: () => number,
  ) {}

  async take(actor: Actor, file: LocalFile): Promise<DriveFile> {
    const { commits, uploads } = actor.store;
    const found = await lstat(file.path);
    if (!found.isFile()) throw new Refusal(resultCodes.notAllowed);
    if (found.size > LARGEST_FILE) throw new Refusal(resultCodes.fileTooLarge);
    checkName(file.name);
    const [sha, md5] = await Promise.all([
      this.digests.digestWhole(file.path, 'sha1'),
      this.digests.digestWhole(file.path, 'md5'),
    ]);
    const modified = isFileDate(found.mtimeMs) ? Math.trunc(found.mtimeMs) : this.now();
    const details = await this.detailsOf(actor, file, modified);
    const facts = { size: found.size, sha, modified, details };
    const upload = await commits.run(() => this.announce(actor, file, facts));
    const { letGo } = this.blobs.hold(sha);
    try {
      await chmod(file.path, 0o600);
      await this.blobs.adopt(file.path, sha);
      const end = await commits.run(() => endUpload(actor, upload, md5, file));
      if (end instanceof Refusal) throw end;
      return end;
    } catch (error) {
      uploads.remove(upload.check_key);
      throw error;
    } finally {
      letGo();
    }
  }

  close(): Promise<void> {
    return this.digests.close();
  }

  /** Senders tell these themselves of what they upload. */
  private async detailsOf(
    { caller }: Actor,
    { path, name }: LocalFile,
    modified: number,
  ): Promise<MediaDetails> {
    const { library } = libraryOf(name);
    const isMedia = library === Library.pictures || library === Library.videos;
    if (!isMedia) return {};
    const taken = await this.readers.read(caller.uin, 'timeTaken', path).catch((error: unknown) => {
      if (!(error instanceof Unreadable)) throw error;
    });
    return { take_time: taken ?? modified };
  }

  /** An announced content is not swept away, and its space is kept. */
  private announce(
    actor: Actor,
    file: LocalFile,
    facts: Pick<NewFile, 'size' | 'sha' | 'modified' | 'details'>,
  ): Upload {
    const { store, caller } = actor;
    const folder = requireFolder(actor, 'add', file.folderKey);
    checkSpace(actor, folder, facts.size);
    checkRoom(store, folder, 1);
    return store.uploads.begin(
      {
        uin: caller.uin,
        uploader: caller.uin,
        caller: JSON.stringify(remembered(caller)),
        mark: newKey(),
        folder,
        name: file.name,
        ...facts,
        replace: false,
        batch: file.batch ?? '',
      },
      LIFETIME,
    );
  }
}
