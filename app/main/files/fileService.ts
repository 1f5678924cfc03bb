/*
 * Does the windows' work on local files: it picks, looks up, walks, copies, opens and watches
 * them. Results arrive through callbacks that take the error first, or through promises. The
 * methods that list a folder share `readFolder_`, which gathers the parts of a walk or hands them
 * on as they come. Two things are kept between calls: folder names reserved by
 * `checkFoldernameConflict` until `createDirectory` releases them, and the watch on the edit
 * folder, which `destroy` closes.
 */
import { constants, existsSync, rmdirSync, rmSync, unlinkSync, type Stats } from 'node:fs';
import { copyFile, lstat, mkdir, readdir, stat, utimes, writeFile } from 'node:fs/promises';
import { basename, dirname, normalize, resolve } from 'node:path';
import type { FileServiceBridge, FolderPart, LocalFileRecord, Served } from '@bridge';
import { inSeconds } from '@base/fileDate';
import { withoutPath } from '@base/log/withoutPath';
import { callFor, ServerAwayError } from '@base/mounts';
import { digestOfFile } from '@native/api/digest';
import type { Dialogs, ShellWindow, System } from '@shell/api';
import { enviroment, logger } from '../common';
import { localFolderName, numberedName, placeOf, shownInHome } from './localName';
import { documentsIn, mayBeOnlyCopy, setUploadedCopies } from './editedCopies';
import { EditWatch } from './editWatch';
import { measure, trim } from './folderSpace';
import { fileRecord, type FolderContent } from './folderWalk';
import { walkInThread } from './folderWalks';

const CALLBACK_DELAY = 10;
/**
 * The first flag makes a copy fail where the target exists. The second shares the data blocks
 * where the file system can, and copies them otherwise.
 */
const { COPYFILE_EXCL, COPYFILE_FICLONE } = constants;

export interface FileServiceParts {
  dialogs: Omit<Dialogs, 'bringForward'>;
  system: Pick<System, 'openPath' | 'showItemInFolder'>;
  /** Parent of the pickers. */
  focusedWindow(): ShellWindow | undefined;
  platform?: NodeJS.Platform;
}

/** What the windows see of the file system: two questions about paths. */
class RawFileSystem {
  existsSync(path: string): boolean {
    return existsSync(path);
  }

  rmdirSync(path: string): void {
    rmdirSync(path);
  }
}

/** The local files for the windows: picked, dropped, measured, opened and watched. */
export class FileService implements Served<FileServiceBridge> {
  /** Names that were given out and are not on the disk yet. */
  private readonly reservedFolders_ = new Set<string>();
  private readonly rawFs_ = new RawFileSystem();
  /**
   * Given as a function, so that the path is read at each use and not once at construction.
   */
  private readonly editWatch_ = new EditWatch(() => enviroment.editPath);
  private readonly platform_: NodeJS.Platform;

  constructor(private readonly parts_: FileServiceParts) {
    this.platform_ = parts_.platform ?? process.platform;
  }

  selectFile(callback: (error: unknown, files: string) => void): void {
    // A cancelled dialog is no error: it looks up an empty list and answers "[]". Success and
    // failure are handled in the same `then`, so an error thrown by the callback does not call it
    // a second time.
    const options = { kind: 'file', multiple: true } as const;
    this.parts_.dialogs
      .showOpenDialog(options, this.parts_.focusedWindow())
      .then(({ canceled, filePaths = [] }) => this.fileLookup_(canceled ? [] : filePaths))
      .then(
        (files) => callback(null, JSON.stringify(files)),
        (error) => callback(error, '[]'),
      );
  }

  /** Lists and folders come as two JSON texts with one list for every chosen folder. */
  selectDirectory(
    callback: (error: unknown, files: string, folders?: string) => void,
    beforeWalk: (paths: string[]) => void,
    takePart?: (part: string, index: number) => void,
  ): void {
    const choose = async () => {
      const options = { kind: 'folder', multiple: true } as const;
      const parent = this.parts_.focusedWindow();
      const { canceled, filePaths = [] } = await this.parts_.dialogs.showOpenDialog(
        options,
        parent,
      );
      if (canceled || filePaths.length === 0) return callback(null, '[]');
      // Checked before `beforeWalk`, so the window hears of no walk that won't take place.
      if (this.isRootDirectiry(filePaths[0])) throw new Error('禁止选择磁盘根目录，请重新选择');
      beforeWalk(filePaths);
      // Filled as the walks end, so a place in the list doesn't tell the chosen folder. The
      // `index` given to `takePart` does: it counts in `filePaths`. Files and folders of one walk
      // share their place in both answers.
      const contents: FolderContent[] = [];
      await Promise.all(
        filePaths.map(async (path, index) =>
          contents.push(
            await this.readFolder_(path, takePart && ((part) => takePart(part, index))),
          ),
        ),
      );
      const files = contents.map((content) => content.files);
      const folders = contents.map((content) => content.folders);
      callback(null, JSON.stringify(files), JSON.stringify(folders));
    };
    choose().catch((error) => callback(error, '[]'));
  }

  selectDndFile(paths: string[], callback: (error: unknown, files: string) => void): void {
    this.fileLookup_(paths).then(
      (files) => callback(null, JSON.stringify(files)),
      (error) => callback(error, '[]'),
    );
  }

  selectDndDirectory(
    path: string,
    callback: (error: unknown, files: string, folders: string) => void,
    takePart?: (part: string) => void,
  ): void {
    this.readFolder_(path, takePart).then(
      ({ files, folders }) => callback(null, JSON.stringify(files), JSON.stringify(folders)),
      (error) => callback(error, '[]', '[]'),
    );
  }

  dirLookout(
    path: string,
    callback: (error: unknown, files: LocalFileRecord[], folders: string[]) => void,
  ): void {
    this.readFolder_(path).then(
      ({ files, folders }) => callback(null, files, folders),
      (error) => callback(error, [], []),
    );
  }

  /**
   * The records keep the order of the paths. One path that fails rejects the whole lookup.
   */
  fileLookup_(paths: string[]): Promise<LocalFileRecord[]> {
    const lookUp = async (path: string) => fileRecord(path, await callFor(path, () => stat(path)));
    return Promise.all(paths.map(lookUp));
  }

  /**
   * A link counts as what it leads to. What can't be looked at is "missing", except on a server
   * that is away, which rejects the call.
   */
  pathKinds(paths: string[]): Promise<('folder' | 'file' | 'missing')[]> {
    const kindOf = async (path: string) => {
      const facts = await factsOf(path);
      // Reading a pipe or a device may never end.
      return facts?.isDirectory() ? 'folder' : facts?.isFile() ? 'file' : 'missing';
    };
    return Promise.all(paths.map(kindOf));
  }

  /** Rejects with a text, not an error. */
  async selectSaveDirectory(present?: string): Promise<string> {
    const { canceled, filePaths } = await this.parts_.dialogs.showOpenDialog({
      title: '选择下载目录',
      kind: 'folder',
      defaultPath: present || undefined,
    });
    if (canceled) throw '用户已取消选择';
    const path = filePaths?.[0];
    if (!path) throw '选择目录失败';
    // On Windows "D:" alone means the current folder of that drive, so it becomes "D:\", its root.
    return this.platform_ === 'win32' && /^[a-z]:$/i.test(path) ? `${path}\\` : path;
  }

  createDirectory(path: string, callback: (error: unknown) => void): void {
    // Only a whole part counts: "a/../b" is refused, "a..b" is not. A backslash separates parts on
    // win32 alone; elsewhere it belongs to the name.
    if (path.split(this.platform_ === 'win32' ? /[\\/]/ : '/').includes('..')) {
      callback(new Error('A folder is named by a path without ".."'));
      return;
    }
    // The reservation ends either way: after success the disk itself holds the name, and after a
    // failure it is free again.
    this.makeFolder_(path)
      .finally(() => this.reservedFolders_.delete(this.placeOf_(path)))
      .then(() => callback(null), callback);
  }

  private async makeFolder_(path: string): Promise<void> {
    // `recursive` also makes missing folders above, and accepts a folder that exists already.
    await callFor(path, () => mkdir(path, { recursive: true }));
  }

  /** The name under which a cloud folder can be made in the local folder. */
  async checkFoldernameConflict(folder: string, name: string): Promise<string> {
    const platform = this.platform_;
    // Worked out before the `try`, so that the `catch` can still return a cleaned name.
    const wanted = shownInHome(localFolderName(name, platform), folder, platform);
    try {
      await this.makeFolder_(folder);
      // Number 0 is the name itself; then come "New(1)", "New(2)" and so on, until neither the
      // disk nor a reservation has it.
      for (let number = 0; ; number += 1) {
        const free = numberedName(wanted, number, true, platform);
        const path = resolve(folder, free);
        // A link that leads nowhere takes the place, too.
        const facts = (await factsOf(path)) ?? (await factsOf(path, lstat));
        const place = this.placeOf_(path);
        // There must be no `await` between this check and the `add`, or two calls running side by
        // side could both take the same name.
        if (facts || this.reservedFolders_.has(place)) continue;
        this.reservedFolders_.add(place);
        return free;
      }
    } catch (error) {
      logger.error('[fs checkFoldernameConflict] ', withoutPath(error));
      // This name is neither checked against the disk nor reserved.
      return wanted;
    }
  }

  /**
   * The key by which reserved paths are compared. Names that the platform takes for one get the
   * same key, as "Docs" and "docs" do on darwin.
   */
  private placeOf_(path: string): string {
    return placeOf(resolve(path), this.platform_);
  }

  async writeTempFile(name: string, base64: string): Promise<string> {
    // `basename` drops folders from the name, so "../x.png" is written as "x.png" in the temp
    // folder. A file of that name is overwritten.
    const path = resolve(enviroment.tempPath, basename(name));
    // The mode, which leaves the file to its owner alone, applies only when the file is created
    // here.
    await writeFile(path, base64, { encoding: 'base64', mode: 0o600 });
    return path;
  }

  deleteFile(path: string): void {
    unlinkSync(path);
  }

  /**
   * Throws when nothing is there, since `force` is not set.
   */
  deleteFolderRecursive(path: string): void {
    // Behind a slash at the end, a link would be followed.
    rmSync(resolve(path), { recursive: true });
  }

  async calcSha1(path: string): Promise<string | undefined> {
    try {
      return await digestOfFile(path, 'sha1');
    } catch (error) {
      logger.error('calSha1 err ', withoutPath(error));
      return undefined;
    }
  }

  rawFs(): RawFileSystem {
    return this.rawFs_;
  }

  async openFile(path: string, callback?: () => void): Promise<void> {
    // The callback is due after 10 ms whatever comes of the opening; only the promise tells about
    // a problem.
    callLater(callback);
    const problem = await this.parts_.system.openPath(path);
    if (problem) throw new Error(problem);
  }

  async copyFile(path: string, copy: string): Promise<void> {
    // Read before the copying: if the original changes meanwhile, the copy keeps the earlier time.
    const { mtimeMs } = await callFor(path, () => stat(path));
    await mkdir(dirname(copy), { recursive: true, mode: 0o700 });
    await copyFile(path, copy, COPYFILE_EXCL | COPYFILE_FICLONE);
    // The copy gets the original's modification time, cut to whole milliseconds, and the present
    // as its access time.
    await utimes(copy, new Date(), inSeconds(Math.trunc(mtimeMs)));
  }

  /**
   * The callback may also come as the only argument. Without a path, or with an empty one, the
   * download folder is opened instead of showing an item.
   */
  openSaveDirectory(path?: string | (() => void), callback?: () => void): void {
    const shown = typeof path === 'string' ? path : undefined;
    if (shown) {
      const item = this.platform_ === 'win32' ? shown.replaceAll('/', '\\') : shown;
      this.parts_.system.showItemInFolder(item);
    } else {
      void this.parts_.system.openPath(enviroment.downloadPath);
    }
    callLater(typeof path === 'function' ? path : callback);
  }

  watchFile(path: string, callback: () => void): void {
    this.editWatch_.add(path, callback);
  }

  unwatchFile(path: string): void {
    this.editWatch_.remove(path);
  }

  isRootDirectiry(path: string): boolean {
    // Only a root is its own parent: "/" gives "/" again, while "/home" gives "/". Resolving first
    // covers relative paths and slashes at the end.
    return resolve(path) === dirname(resolve(path));
  }

  getFolderSpace(path: string): Promise<number> {
    return measure(path, (error) => logger.error('getFolderSpace error ', withoutPath(error)));
  }

  /** Of edited files only those go that the cloud has. */
  async clearFolderSpace(folder: string, bytes: number): Promise<void> {
    const failed = (error: unknown) => logger.error('clearFolderSpace error ', error);
    // `mayBeOnlyCopy` holds back what the last list given to `setUploadedCopies` doesn't cover. A
    // failure of the whole trim is logged too, so callers see no rejection.
    await trim(folder, bytes, mayBeOnlyCopy, failed).catch(failed);
  }

  setUploadedCopies(paths: string[]): void {
    setUploadedCopies(paths);
  }

  documentsIn(folders: string[]): Promise<string[]> {
    return documentsIn(folders);
  }

  destroy(): void {
    // An open watch would keep the process running.
    this.editWatch_.close();
  }

  /** What `takePart` gets is not in the answer. That has no place for a folder that can't be read. */
  private async readFolder_(
    path: string,
    takePart?: (part: string) => void,
  ): Promise<FolderContent> {
    const started = performance.now();
    const content: FolderContent = { files: [], folders: [] };
    const parts: string[] = [];
    // Parts are JSON texts. With `takePart` they go straight to the caller, and `parts` stays
    // empty.
    await walkInThread(path, takePart ?? ((part) => parts.push(part)));
    // Added one after another once the walk is over; a folder that still can't be read rejects the
    // whole answer.
    for (const part of parts) await addPart(content, JSON.parse(part) as FolderPart, path);
    logger.trace(`[fs service] walk ${Math.round(performance.now() - started)} ms`);
    return content;
  }
}

/** Nothing for what isn't there, or can't be seen. */
function factsOf(path: string, look = stat as (path: string) => Promise<Stats>) {
  return callFor(path, () => look(path)).catch((error: unknown) => {
    // A server that is away must not pass for a missing file, so this error goes on while others
    // become `undefined`.
    if (error instanceof ServerAwayError) throw error;
    return undefined;
  });
}

async function addPart(content: FolderContent, part: FolderPart, root: string): Promise<void> {
  // Asked again for the system's own error.
  for (const folder of part.unreadable) {
    // Paths in a part begin with the name of the walked folder, so they are resolved from its
    // parent: root "/x/a" and "a/closed" give "/x/a/closed".
    const path = resolve(root, '..', folder);
    await callFor(path, () => readdir(path));
  }
  content.files.push(...part.files);
  // On Windows `normalize` turns the slashes of a folder path into backslashes.
  content.folders.push(...part.folders.map(normalize));
}

function callLater(callback?: () => void): void {
  if (callback) setTimeout(callback, CALLBACK_DELAY);
}
