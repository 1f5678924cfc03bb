import type { FileItem } from '@protocol';
import { namespace } from '@shared/base/console';
import type { FileNode } from '@shared/model/fileNode';
import type { Space } from '@shared/spaces';
import { UNTIL_READ, zvLimit, zvToast } from '@shared/ui';
import { fetchAddress } from '@transfer/download';
import { editedCopies } from './editedCopies';

const logger = namespace('operator');

const told = new Set<string>();

/**
 * Who saves a document first hears here of the version that another has saved beside it. That one's own
 * computer, which edits it on, has said so before.
 */
export async function tellOfVersions(
  document: FileNode,
  { downloadContext }: Pick<Space, 'downloadContext'>,
  known?: FileItem[],
): Promise<void> {
  try {
    const wanted = { fileNode: document, shareDir: downloadContext };
    for (const { file_id = '', filename } of known ?? (await fetchAddress(wanted)).beside) {
      if (told.has(file_id) || (await editedCopies.latestOf(file_id))) continue;
      told.add(file_id);
      const [name, other] = [document.getName(), filename ?? ''].map((each) => zvLimit(each));
      const message = `${name}在别处也有人修改，对方的版本另存为${other}`;
      // What names something of the safebox doesn't wait for its user.
      if (downloadContext.safebox) zvToast.info({ message, duration: 10_000 });
      else zvToast.info({ message, ...UNTIL_READ });
    }
  } catch (error) {
    logger.error('nobody knows of other versions', error);
  }
}
