import type { SdkError } from '@bridge';
import type { DownloadItem } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';
import type { FileNode } from '@shared/model/fileNode';
import type { DiskService } from '@shared/requests/diskService';
import { toErrorInfo } from '../tasks';

const BATCH_SIZE = 100;
/** For a larger file the request costs nothing beside its transfer. */
const LARGEST_FILE = 1 << 20;
/** An address names the content of its moment: an older one is asked for again. */
const LONGEST_KEPT = 10_000;
const GONE: unknown[] = [resultCodes.fileGone, resultCodes.folderGone];

/** Somebody has deleted the item, or moved it into the safebox. One from there is only locked in. */
export function tellsGone(failure: unknown, category = 'disk'): boolean {
  const { ret } = toErrorInfo(failure);
  return GONE.includes(ret) || (ret === resultCodes.safeTokenEnded && category !== 'safebox');
}

interface Answer {
  address?: DownloadItem;
  /** The file is gone, and this is what the service says to that. */
  failure?: SdkError;
}

/** The addresses of a drive folder's small files: the first that asks brings those of the next. */
export class AddressBatches {
  private readonly answers = new Map<FileNode, Promise<Answer>>();
  private askedAt = 0;

  /** `waiting` answers the folder's files whose turn is still to come, in their order. */
  constructor(private readonly waiting: () => Iterable<FileNode>) {}

  /** Nothing where the file has to ask by itself. One file's failure is never another's. */
  async take(node: FileNode, drive: DiskService): Promise<DownloadItem | undefined> {
    if (node.getSize() > LARGEST_FILE) return undefined;
    if (Math.abs(Date.now() - this.askedAt) > LONGEST_KEPT) this.answers.clear();
    if (!this.answers.has(node)) this.askFrom(node, drive);
    const answer = this.answers.get(node);
    // Another try asks again.
    this.answers.delete(node);
    const { address, failure } = (await answer) ?? {};
    if (failure) throw failure;
    return address;
  }

  private askFrom(first: FileNode, drive: DiskService): void {
    const nodes = new Set([first]);
    for (const node of this.waiting()) {
      if (node.getSize() <= LARGEST_FILE && nodes.add(node).size === BATCH_SIZE) break;
    }
    if (nodes.size === 1) return;
    const file_list = [...nodes].map((node) => ({
      file_id: node.getId(),
      pdir_key: node.getPdirKey(),
    }));
    const batch = drive.send('DiskFileBatchDownload', { file_list, download_type: 0 }).then(
      ({ file_list: addresses = [] }): Answer[] =>
        addresses.length === nodes.size ? addresses.map((address) => ({ address })) : [],
      // By themselves thousands would take minutes to say so.
      (failure: SdkError) => (tellsGone(failure) ? this.findGone([...nodes], drive, failure) : []),
    );
    this.askedAt = Date.now();
    this.answers.clear();
    for (const [place, node] of [...nodes].entries()) {
      this.answers.set(
        node,
        batch.then((all) => all[place] ?? {}),
      );
    }
  }

  private async findGone(
    nodes: FileNode[],
    drive: DiskService,
    failure: SdkError,
  ): Promise<Answer[]> {
    const answer = await drive.fetchFileInfo(nodes).catch(() => undefined);
    if (!answer) return [];
    const there = new Set(answer.file_list?.map(({ file_id }) => file_id));
    return nodes.map((node) => (there.has(node.getId()) ? {} : { failure }));
  }
}
