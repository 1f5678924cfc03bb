import type { FileNode } from '@shared/model/fileNode';
import { Emitter, type Bus } from '@core/emitter';

/** What an open previewer asks of its caller, and what the caller answers. */
export interface PreviewEvents {
  share: [node: FileNode];
  download: [node: FileNode];
  remove: [node: FileNode];
  raw: [picture: FileNode];
  /** No entries: the whole archive. */
  decompress: [entries: FileNode[]];
  /** An empty address: it could not be had. */
  rawdone: [picture: FileNode, address: string];
  removedone: [node: FileNode];
  /** The item may no longer be shown, or the previewer has ended. */
  close: [];
}

export type PreviewHandle = Bus<PreviewEvents>;

export function createPreviewHandle(): PreviewHandle {
  return new Emitter() as unknown as PreviewHandle;
}
