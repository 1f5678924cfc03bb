import type { FileNode } from '@shared/model/fileNode';
import { inSameEvent } from '@shared/ui';
import { firstOf, type Nodes, type OperatorOptions } from '../operatorOptions';

export interface DecompressOptions extends OperatorOptions {
  /** Asks for the destination; else it is the archive's own folder. */
  decompressTo?: boolean;
  /** Entries of the archive; without any, all of it. */
  selectedList?: readonly FileNode[];
}

/** Has the service unpack the first item. */
export async function decompress(nodes: Nodes, options: DecompressOptions): Promise<void> {
  const archive = firstOf(nodes);
  if (archive) await (await inSameEvent(import('./unpackArchive'))).unpackArchive(archive, options);
}
