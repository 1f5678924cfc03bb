import type { SdkError } from '@bridge';
import { store } from '@core/store';
import { resultCodes } from '@protocol/resultCodes';
import type { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';

/** Lists anew what the calling view shows. A search keeps its hits until the next one. */
export function refreshView(mod?: string): void {
  if (mod !== 'search') store.view(mod).dispatch('refresh');
}

/** What an operation found to be gone has been deleted elsewhere, and leaves the calling view. */
export function refreshIfGone(failure: unknown, mod?: string): void {
  const { ret } = Object(failure) as Partial<SdkError>;
  if (ret === resultCodes.folderGone || ret === resultCodes.fileGone) refreshView(mod);
}

/** An item has changed in `mod`. The view of its space's folders may hold it too, behind the shown one. */
export function refreshFolderOf(node: FileNode, mod: string, { home }: Space): void {
  if (mod !== home.alias) store.view(home.alias).dispatch('moveToDir', node.getPdirKey());
}
