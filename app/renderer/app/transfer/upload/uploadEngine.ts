import type { LocalFileRecord, SmallFileFacts, UploadBridge } from '@bridge';
import type { NoteUploadRsp, UploadRsp } from '@protocol';
import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';
import { driveOf, namespace as diskServices } from '@shared/requests/diskServices';
import type { GroupUploadItem } from '@shared/requests/shareService';
import { namespace as shareServices } from '@shared/requests/shareServices';
import type { UploadCategory } from './localFileNode';
import { lookUpFolder, type FolderContent } from './lookUp';
import { uploadRegistry, type UploadProcessor } from './uploadRegistry';

export type PreUploadItem = GroupUploadItem & { ext_info: { take_time?: number } };

/** All that upload tasks need of the world around them. Nothing here blocks the page. */
export interface UploadEngine {
  /** The block size of the latest answer, with which the next file is hashed. */
  lastUploadBlockSize: number;
  readonly jobs: Omit<
    UploadBridge,
    'setTotalCallback' | 'readSmallFiles' | 'vipSpeedup' | 'isVipSpeed'
  >;
  /** In their order; nothing for a file that has to be hashed by itself. */
  readSmallFiles(paths: string[]): Promise<(SmallFileFacts | undefined)[]>;
  calcFileMd5(path: string): Promise<string>;
  readExif(path: string): Promise<Record<string, unknown> | undefined>;
  lookUpFile(path: string): Promise<LocalFileRecord>;
  lookUpFolder(path: string): Promise<FolderContent>;
  preUpload(
    item: PreUploadItem,
    category?: UploadCategory,
    teamUin?: number,
    /** Where the file lies: the content of a small one comes along. */
    path?: string,
  ): Promise<UploadRsp | undefined>;
  notePreUpload(item: PreUploadItem): Promise<NoteUploadRsp | undefined>;
  deleteTempFile(node: FileNode, teamUin?: number): Promise<unknown>;
  /** Removes the folder that holds the file, if that is one of the local edits' snapshots. */
  deleteSnapshot(path: string): Promise<void>;
  getProcessor(category: UploadCategory | undefined): UploadProcessor;
}

let exifReader: ReturnType<typeof window.remoteRequire<'exifr'>> | undefined;

/** The main process and the service. */
export const uploadEngine: UploadEngine = {
  lastUploadBlockSize: 1 << 20,
  get jobs() {
    return bridge().upload;
  },
  readSmallFiles: (paths) => bridge().upload.readSmallFiles(paths),
  calcFileMd5: (path) => window.calcFileMd5(path),
  readExif: (path) => (exifReader ??= window.remoteRequire('exifr')).parse(path, true),
  lookUpFile: async (path) => (await bridge().fs.fileLookup_([path]))[0]!,
  lookUpFolder,
  preUpload: (item, category, teamUin, local_path) =>
    category === 'sharedir'
      ? shareServices('PERSON').preUploadShareDirFile(item)
      : driveOf(teamUin)
          .disk()
          .checkUploadFile({ ...item, local_path }),
  notePreUpload: async (item) => (await diskServices('PERSON').notePreUpload(item)).file,
  deleteTempFile: (node, teamUin) => driveOf(teamUin).deleteTempFileList({ fileNodes: [node] }),
  async deleteSnapshot(path) {
    const folder = snapshotFolderOf(path, bridge().env.localEditBackupPath);
    if (folder) await bridge().fs.deleteFolderRecursive(folder);
  },
  getProcessor: (category) => uploadRegistry.getProcessor(category),
};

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
