import type { UploadBridge } from '@bridge';
import type { UploadRsp } from '@protocol';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { unasked } from '@shared/requests/asked';
import { driveOf, namespace as diskServices } from '@shared/requests/diskServices';
import type { GroupUploadItem } from '@shared/requests/shareService';
import { namespace as shareServices } from '@shared/requests/shareServices';
import type { UploadCategory } from './localFileNode';
import { lookUpFiles, lookUpFolder } from './lookUp';
import { uploadRegistry } from './uploadRegistry';

export type PreUploadItem = GroupUploadItem & { ext_info: { take_time?: number } };

let exifReader: ReturnType<typeof window.remoteRequire<'exifr'>> | undefined;

let isEnding = false;

/**
 * The client quits: what arrived from now on might be recorded nowhere. Changed before the next start, it would
 * come a second time.
 */
export function endPreUploads(): void {
  isEnding = true;
}

/** After that each file waits for the next run. */
async function unlessEnding<Answer>(send: () => Promise<Answer>): Promise<Answer> {
  return isEnding ? new Promise(() => {}) : unasked(send);
}

/**
 * All that upload tasks need of the world around them: the main process and the service. Nothing here
 * blocks the page.
 */
export const uploadEngine = {
  /** The block size of the latest answer, with which the next file is hashed. */
  lastUploadBlockSize: 1 << 20,
  get jobs(): Omit<UploadBridge, 'setTotalCallback' | 'readSmallFiles'> {
    return bridge().upload;
  },
  /** In their order; nothing for a file that has to be hashed by itself. */
  readSmallFiles: (paths: string[]) => bridge().upload.readSmallFiles(paths),
  calcFileMd5: (path: string) => window.calcFileMd5(path),
  readExif: (path: string) => (exifReader ??= window.remoteRequire('exifr')).parse(path, true),
  lookUpFile: async (path: string) => (await lookUpFiles([path]))[0]!,
  lookUpFolder,
  /** `local_path`: the content of a small file comes along. */
  preUpload: (
    item: PreUploadItem,
    category?: UploadCategory,
    teamUin?: number,
    local_path?: string,
  ): Promise<UploadRsp | undefined> =>
    unlessEnding(() =>
      category === 'sharedir'
        ? shareServices('PERSON').preUploadShareDirFile(item)
        : driveOf(teamUin)
            .disk()
            .checkUploadFile({ ...item, local_path }),
    ),
  notePreUpload: async (item: PreUploadItem) =>
    (await unlessEnding(() => diskServices('PERSON').notePreUpload(item))).file,
  deleteTempFile: (node: FileNode, teamUin?: number): Promise<unknown> =>
    unasked(() => driveOf(teamUin).deleteTempFileList({ fileNodes: [node] })),
  /** Removes the folder that holds the file, if that is one of the local edits' snapshots. */
  async deleteSnapshot(path: string): Promise<void> {
    const folder = snapshotFolderOf(path, bridge().env.localEditBackupPath);
    if (folder) await bridge().fs.deleteFolderRecursive(folder);
  },
  getProcessor: (category: UploadCategory | undefined) => uploadRegistry.getProcessor(category),
};

export type UploadEngine = typeof uploadEngine;

/** Once for each page; it also ends what the page before had begun. */
export function receiveUploadProgress(): void {
  bridge().upload.setTotalCallback((items) => {
    for (const { callback, event } of items) callback(event);
  });
}

/** The folder that holds the file, when it lies below the backup folder. */
export function snapshotFolderOf(path: string, backupFolder: string): string | undefined {
  const top = backupFolder.replaceAll('\\', '/').replace(/\/*$/, '/');
  const folder = path.slice(0, path.lastIndexOf('/'));
  const steps = folder.slice(top.length).split(/[\\/]/);
  const isBelow = folder.startsWith(top) && steps.every((step) => !/^\.{0,2}$/.test(step));
  return isBelow ? folder : undefined;
}
