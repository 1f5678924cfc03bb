import type { DownloadCopy } from '@bridge';
import type { FileNode } from '@shared/model/fileNode';
import type { ShareProtocol } from '@shared/requests/addressRequests';
import type { Space } from '@shared/spaces/space';
import type { TaskOptions } from '../tasks';

/** Somebody else's share link, as downloads from it name it. */
export interface ShareProtocolInfo extends ShareProtocol {
  protocol: true;
}

/** `content` is what has come down: a file's SHA-1, or a `folderContent`. The cloud may hold another by now. */
export type Finished = (node: FileNode, content: string) => void;

/** Of all that lies in a folder at any depth. */
export function folderContent(totals: Record<'files' | 'folders' | 'bytes', number>): string {
  const { files, folders, bytes } = totals;
  return `${files} files, ${folders} folders, ${bytes} bytes`;
}

/** What is downloaded, from where and to where. A folder hands it down to its children. */
export interface DownloadOptions {
  fileNode: FileNode;
  /** The local folder that receives the item. */
  savePath: string;
  overwrite?: boolean;
  shareDir?: Space['downloadContext'] | null;
  protocol?: ShareProtocolInfo;
  /** Called only when all of the item has come down. */
  finished?: Finished;
  /** The id of what the user has asked for, where that is a folder that holds the item. */
  wish?: string;
  /** The local name that an older client has given it. */
  formerName?: string;
}

/** By these the main process knows for good which copy of the item is meant. */
export function copyOf(options: DownloadOptions, uniqueId: string): DownloadCopy {
  const { wish, fileNode, savePath, formerName } = options;
  const id = `${wish ?? uniqueId}/${fileNode.getId()}`;
  return { id, folder: savePath, name: fileNode.getName(), formerName };
}

/** How far a restored task had got. */
export interface RecordedProgress extends Pick<
  TaskOptions,
  'state' | 'uniqueId' | 'errorInfo' | 'completeTime' | 'size'
> {
  /** On the disk. */
  name?: string;
  hasLostSubTask?: boolean;
  cleared?: string[];
}

export function taskOptionsOf(options: DownloadOptions, progress: RecordedProgress) {
  const { fileNode, savePath, protocol } = options;
  return {
    size: Math.max(0, fileNode.getSize() || 0),
    ...progress,
    name: progress.name ?? fileNode.getName(),
    bizType: 'download',
    category: categoryOf(options),
    link: protocol,
    destPath: savePath,
  } as const;
}

/** Where the item lies, as uploads name it. */
function categoryOf({ shareDir, protocol }: DownloadOptions): string {
  if (protocol) return 'link';
  if (shareDir?.safebox) return 'safebox';
  if (shareDir?.sharedir) return 'sharedir';
  return shareDir?.team_uin ? 'team' : 'disk';
}
