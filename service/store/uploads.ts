import type { ReplacedFile } from '@protocol';
import type { Database } from './database';
import { selectFile, type DriveFile, type Files, type NewFile } from './files';
import type { Folder } from './folders';
import { newKey } from './keys';
import { freeName } from './names';

/** A file that is on its way: asked for, but not yet complete. */
export interface Upload {
  /** Names the upload at the data road. */
  check_key: string;
  uin: number;
  /** The key that the file will have; with it the upload can be dropped. */
  mark: string;
  folder: number;
  name: string;
  size: number;
  sha: string;
  /** 1: takes the place of the file of that name, or of the one that `replaced` names. */
  replace: number;
  /** JSON text of a `ReplacedFile`; empty for none. */
  replaced: string;
  /** Tells it from all other uploads. Announced again, it has the same one. */
  sender: string;
  details: string;
  /** Modification time that the file gets, Unix milliseconds. */
  modified: number;
  /** Uploads of one batch are one entry of the recent activity. */
  batch: string;
  expires: number;
  /** JSON text of the `Caller` who announced it. */
  caller: string;
}

export interface ArrivingFile extends NewFile {
  /** The key that was announced for a new file. */
  key?: string;
  replace: boolean;
  replaced?: ReplacedFile;
  batch: string;
}

export interface NewUpload extends ArrivingFile {
  uin: number;
  mark: string;
  folder: Folder;
  caller: string;
  sender?: string;
}

const HOUR = 60 * 60 * 1000;
const CONTENTS_OF_STEP = 1000;
/** Each is also removed from the disk then, while everybody waits. */
export const FORGOTTEN_AT_ONCE = 20;

const isUnused = ['files', 'note_pictures', 'uploads']
  .map((table) => `NOT EXISTS (SELECT 1 FROM ${table} WHERE sha = contents.sha)`)
  .join(' AND ');

export class Uploads {
  constructor(
    private readonly database: Database,
    private readonly files: Files,
    private readonly now: () => number,
  ) {}

  /** Keeps a place for a file. `lifetime` in milliseconds. */
  begin(upload: NewUpload, lifetime: number): Upload {
    const checkKey = newKey();
    this.database
      .prepare(
        `INSERT INTO uploads (check_key, uin, mark, folder, name, size, sha, replace, replaced,
           sender, details, modified, batch, expires, caller)
         VALUES (@checkKey, @uin, @mark, @folder, @name, @size, @sha, @replace, @replaced,
           @sender, @details, @modified, @batch, @expires, @caller)`,
      )
      .run({
        ...this.row(upload),
        checkKey,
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

  /** A client that has crashed may not know that its file was announced. */
  hasPlace(upload: Pick<Upload, 'uin' | 'folder' | 'name' | 'size'>): boolean {
    const found = this.database
      .prepare(
        `SELECT 1 FROM uploads
           WHERE uin = @uin AND folder = @folder AND name = @name AND size = @size AND expires > @now`,
      )
      .get({ ...upload, now: this.now() });
    return found !== undefined;
  }

  /** It goes on, so its time begins anew. Most blocks of it cost no write. */
  renew(upload: Upload, lifetime: number): void {
    const expires = this.now() + lifetime;
    if (expires - upload.expires < HOUR) return;
    upload.expires = expires;
    this.database
      .prepare('UPDATE uploads SET expires = ? WHERE check_key = ?')
      .run(expires, upload.check_key);
  }

  /** `file` is what its sender is told of the file that it made. */
  markFinished(upload: Upload, file: object = {}): void {
    this.database
      .prepare(
        `INSERT INTO finished_uploads (check_key, uin, size, expires, file) VALUES (?, ?, ?, ?, ?)`,
      )
      .run(upload.check_key, upload.uin, upload.size, upload.expires, JSON.stringify(file));
  }

  /** The user's upload that has ended well; known as long as its check key holds. */
  finished(checkKey: string, uin: number): { size: number; file: object } | undefined {
    const found = this.database
      .prepare<unknown[], { size: number; file: string }>(
        'SELECT size, file FROM finished_uploads WHERE check_key = ? AND uin = ?',
      )
      .get(checkKey, uin);
    return found && { size: found.size, file: JSON.parse(found.file) as object };
  }

  /**
   * The same upload, unfinished, to go on with. Its time begins anew. Other clients know it by the mark
   * that they were told.
   */
  resume(upload: NewUpload, mark: string | undefined, lifetime: number): Upload | undefined {
    return this.database
      .prepare<unknown[], Upload>(
        `UPDATE uploads SET expires = @now + @lifetime, caller = @caller,
             replace = @replace, replaced = @replaced
           WHERE uin = @uin AND expires > @now
             AND (sender = @sender OR (mark = @known AND folder = @folder AND sha = @sha))
           RETURNING *`,
      )
      .get({
        ...this.row(upload),
        details: null,
        known: mark ?? '',
        now: this.now(),
        lifetime,
      });
  }

  /** The folder's file that has come by this name. Where other contents had that, it has a number. */
  arrived(folder: Folder, name: string, sha: string): DriveFile | undefined {
    let arrived: DriveFile | undefined;
    freeName(name, (wanted) => {
      const found = this.files.inFolder(folder.id, wanted);
      if (found?.sha === sha) arrived = found;
      return found !== undefined && found.sha !== sha;
    });
    return arrived;
  }

  /** Makes a file over stored content: a new one, or in the place of another. */
  putFile(folder: Folder, file: ArrivingFile, replaced?: DriveFile): DriveFile {
    if (replaced) return this.files.replace(replaced.id, file);
    const name = this.files.freeName(folder.id, file.name);
    return this.files.add(folder, { ...file, name }, file.key);
  }

  /** Answers whether the upload was still there. */
  remove(checkKey: string): boolean {
    return (
      this.database.prepare('DELETE FROM uploads WHERE check_key = ?').run(checkKey).changes > 0
    );
  }

  /** Drops the user's unfinished uploads with this mark and answers their check keys. */
  removeMarked(uin: number, mark: string): string[] {
    return this.database
      .prepare('DELETE FROM uploads WHERE uin = ? AND mark = ? RETURNING check_key')
      .pluck()
      .all(uin, mark) as string[];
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

  /** Whether a content is stored. One that is on its way is held by whoever brings it. */
  isKnownContent(sha: string): boolean {
    return this.contentDigest(sha) !== undefined;
  }

  /** From each of the account's own spaces one file with this content, where it has one. */
  ownFilesWith(uin: number, sha: string, size: number): DriveFile[] {
    return this.database
      .prepare<unknown[], DriveFile>(
        `${selectFile} WHERE files.size = @size AND files.id IN (
           SELECT (SELECT id FROM files WHERE sha = @sha AND space = spaces.id LIMIT 1)
           FROM spaces WHERE owner = @uin)`,
      )
      .all({ uin, sha, size });
  }

  /** Remembers that a content lies complete in the blob folder. An empty MD5 is set later. */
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

  setContentDigest(sha: string, md5: string): void {
    this.database.prepare('UPDATE contents SET md5 = ? WHERE sha = ?').run(md5, sha);
  }

  contentsWithoutDigest(): string[] {
    return this.database
      .prepare(`SELECT sha FROM contents WHERE md5 = ''`)
      .pluck()
      .all() as string[];
  }

  /**
   * Forgets a few of the next contents that no file or note needs any more. `last` is where to go on; the
   * last ones have none.
   */
  forgetUnusedContents(after: string): { unused: string[]; last: string | undefined } {
    const last = this.database
      .prepare<[string]>(
        `SELECT sha FROM contents WHERE sha > ? ORDER BY sha LIMIT 1 OFFSET ${CONTENTS_OF_STEP}`,
      )
      .pluck()
      .get(after) as string | undefined;
    const unused = this.database
      .prepare(
        `DELETE FROM contents WHERE sha IN (
           SELECT sha FROM contents WHERE sha > @after AND sha <= @last AND ${isUnused}
           ORDER BY sha LIMIT ${FORGOTTEN_AT_ONCE}) RETURNING sha`,
      )
      .pluck()
      .all({ after, last: last ?? 'z' }) as string[];
    const isCutShort = unused.length === FORGOTTEN_AT_ONCE;
    return { unused, last: isCutShort ? unused.sort().at(-1) : last };
  }

  /** Forgets those of these contents that no file or note needs any more, and answers them. */
  forgetUnused(contents: string[]): string[] {
    return this.database
      .prepare(
        `DELETE FROM contents WHERE sha IN (SELECT value FROM json_each(?)) AND ${isUnused}
         RETURNING sha`,
      )
      .pluck()
      .all(JSON.stringify(contents)) as string[];
  }

  private row(upload: NewUpload) {
    return {
      ...upload,
      folder: upload.folder.id,
      replace: upload.replace ? 1 : 0,
      replaced: upload.replaced ? JSON.stringify(upload.replaced) : '',
      sender: upload.sender ?? '',
    };
  }
}
