import type { DirItem } from '@protocol';
import type { FileNode } from '@shared/model/fileNode';
import { spaceOf } from '@shared/spaces';
import { inSameEvent, openDialog } from '@shared/ui';
import { store } from '@core/store';

/** Asks where below the root a link's items are to be saved; none when the user gives up. */
export async function chooseSaveFolder(
  rootNode: FileNode,
  title = '保存到',
): Promise<FileNode | undefined> {
  const { ZvFolderDialog } = await inSameEvent(import('../folders'));
  const space = spaceOf(undefined, rootNode);
  const properties = (finish: (folder?: FileNode) => void) => ({
    title,
    space,
    rootNode,
    onSubmit: finish,
    onClose: finish,
    onCreateDir: (dirInfo: DirItem, pdirKey: string) =>
      store.view(space.home.alias).commit('createDir', { dirInfo, pdirKey }),
  });
  return openDialog(ZvFolderDialog, properties, { isOfWindow: true }).answer;
}
