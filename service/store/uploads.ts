import type { Database } from './database';
import type { DriveFile, Files, MediaDetails } from './files';
import type { Folder, Folders } from './folders';
import { newKey } from './keys';
import { freeName } from './names';

/** A file that is on its way: asked for, but not yet complete. */
export interface Upload {
  /** Names the upload at the data road. */
  check_key: string;
  uin: number;
  /** The sender's own mark, with which the upload can be dropped. */
  mark: string;
  folder: number;
  name: string;
  size: number;
  sha: string;
  /** 1: takes the place of the file of that name. */
  replace: number;
  details: string;
  /** Modification time that the file gets, Unix milliseconds. */
  modified: number;
  /** Uploads of one batch are one entry of the recent activity. */
  batch: string;
  expires: number;
}

export interface NewUpload {
  uin: number;
  mark: string;
  folder: Folder;
  name: string;
  size: number;
  sha: string;
  replace: boolean;
  details: MediaDetails;
  modified: number;
  batch: string;
}

export class Uploads {
  constructor(
    private readonly database: Database,
    private readonly folders: Folders,
    private readonly files: Files,
    private readonly now: () => number,
  ) {}

  /** Keeps a place for a file. `lifetime` in milliseconds. */
  begin(upload: NewUpload, lifetime: number): Upload {
    const checkKey = newKey();
    this.database
      .prepare(
        `INSERT INTO uploads (check_key, uin, mark, folder, name, size, sha, replace, details,
           modified, batch, expires)
         VALUES (@checkKey, @uin, @mark, @folder, @name, @size, @sha, @replace, @details,
           @modified, @batch, @expires)`,
      )
      .run({
        ...upload,
        checkKey,
        folder: upload.folder.id,
        replace: upload.replace ? 1 : 0,
        details: JSON.stringify(upload.details),
        expires: this.now() + lifetime,
      });
    return this.find(checkKey)!;
  }

  /** The upload, unless it is unknown or its time has ended. */
  find(checkKey: string): Upload | undefined {
    return this.database
      .prepare<[string, number], Upload>(
        'SELECT * FROM uploads WHERE check_key = ? AND expires > ?',
      )
      .get(checkKey, this.now());
  }

  /**
   * The upload is complete and its content lies in the blob folder: the file now stands in its
   * folder. Nothing when the folder has gone in the meantime.
   */
  finish(upload: Upload, md5: string): DriveFile | undefined {
    this.addContent(upload.sha, upload.size, md5);
    this.remove(upload.check_key);
    const folder = this.folders.byId(upload.folder);
    if (!folder || folder.recycled !== null) return undefined;
    this.database
      .prepare('INSERT INTO finished_uploads (check_key, uin, size, expires) VALUES (?, ?, ?, ?)')
      .run(upload.check_key, upload.uin, upload.size, upload.expires);
    return this.putFile(folder, {
      ...upload,
      uploader: upload.uin,
      replace: upload.replace === 1,
      details: JSON.parse(upload.details) as MediaDetails,
    });
  }

  /** Size of the user's upload that has ended well; known as long as its check key holds. */
  finishedSize(checkKey: string, uin: number): number | undefined {
    return this.database
      .prepare('SELECT size FROM finished_uploads WHERE check_key = ? AND uin = ?')
      .pluck()
      .get(checkKey, uin) as number | undefined;
  }

  /**
   * The user's unfinished upload of the same content to the same place, to go on with. Its time
   * begins anew.
   */
  resume(upload: NewUpload, lifetime: number): Upload | undefined {
    return this.database
      .prepare<unknown[], Upload>(
        `UPDATE uploads SET expires = @now + @lifetime
           WHERE uin = @uin AND folder = @folder AND name = @name
             AND sha = @sha AND size = @size AND replace = @replace AND expires > @now RETURNING *`,
      )
      .get({
        ...upload,
        details: null,
        folder: upload.folder.id,
        replace: upload.replace ? 1 : 0,
        now: this.now(),
        lifetime,
      });
  }

  /** Makes a file over stored content: a new one, or in the place of the one of its name. */
  putFile(
    folder: Folder,
    file: {
      name: string;
      size: number;
      sha: string;
      replace: boolean;
      details: MediaDetails;
      modified: number;
      uploader: number;
    },
  ): DriveFile {
    const taken = this.files.inFolder(folder.id, file.name);
    if (taken && file.replace) return this.files.replace(taken.id, file);
    const name = freeName(file.name, (wanted) => Boolean(this.files.inFolder(folder.id, wanted)));
    return this.files.add(folder, { ...file, name });
  }

  remove(checkKey: string): void {
    this.database.prepare('DELETE FROM uploads WHERE check_key = ?').run(checkKey);
  }

  /** Drops the user's unfinished uploads with these marks and answers their check keys. */
  removeMarked(uin: number, marks: string[]): string[] {
    const drop = this.database
      .prepare('DELETE FROM uploads WHERE uin = ? AND mark = ? RETURNING check_key')
      .pluck();
    return marks.flatMap((mark) => drop.all(uin, mark) as string[]);
  }

  /** Drops all unfinished uploads of the user and answers their check keys. */
  removeAll(uin: number): string[] {
    return this.database
      .prepare('DELETE FROM uploads WHERE uin = ? RETURNING check_key')
      .pluck()
      .all(uin) as string[];
  }

  removeEnded(): void {
    for (const table of ['uploads', 'finished_uploads']) {
      this.database.prepare(`DELETE FROM ${table} WHERE expires <= ?`).run(this.now());
    }
  }

  /** Bytes that the user's unfinished uploads will take. */
  announcedBy(uin: number): number {
    return this.database
      .prepare('SELECT total(size) FROM uploads WHERE uin = ? AND expires > ?')
      .pluck()
      .get(uin, this.now()) as number;
  }

  /** Whether a content is stored, or on its way. */
  isKnownContent(sha: string): boolean {
    return Boolean(
      this.database
        .prepare('SELECT 1 FROM contents WHERE sha = ? UNION SELECT 1 FROM uploads WHERE sha = ?')
        .get(sha, sha),
    );
  }

  /** Whether the account itself already has a file with this content. */
  accountHas(uin: number, sha: string, size: number): boolean {
    return Boolean(
      this.database
        .prepare(
          `SELECT 1 FROM files JOIN spaces ON spaces.id = files.space
           WHERE files.sha = ? AND files.size = ? AND spaces.owner = ? LIMIT 1`,
        )
        .get(sha, size, uin),
    );
  }

  /** Remembers that a content lies complete in the blob folder. */
  addContent(sha: string, size: number, md5: string): void {
    this.database
      .prepare('INSERT INTO contents (sha, size, md5) VALUES (?, ?, ?) ON CONFLICT DO NOTHING')
      .run(sha, size, md5);
  }

  /** MD5 of a stored content; nothing when it is not stored. */
  contentDigest(sha: string): string | undefined {
    return this.database
      .prepare<[string]>('SELECT md5 FROM contents WHERE sha = ?')
      .pluck()
      .get(sha) as string | undefined;
  }

  /** Forgets the contents that no file needs any more and answers their SHA-1 digests. */
  forgetUnusedContents(): string[] {
    return this.database
      .prepare(
        `DELETE FROM contents WHERE sha NOT IN (SELECT sha FROM files)
           AND sha NOT IN (SELECT sha FROM uploads) RETURNING sha`,
      )
      .pluck()
      .all() as string[];
  }
}
