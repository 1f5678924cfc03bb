import type { FileNode } from '@shared/model/fileNode';
import { inSameEvent, openDialog } from '@shared/ui';

export interface ChooseFilesOptions {
  /** Of a tree that nothing else shows. */
  rootNode: FileNode;
  title?: string;
  submitText?: string;
  hasWarnTip?: boolean;
  submit?: (chosen: FileNode[]) => void;
}

/** Asks for files and folders of the user's drive, all from one folder. */
export const chooseFilesDialog = {
  async show({ submit, ...look }: ChooseFilesOptions): Promise<void> {
    const { default: ZvChooseFilesDialog } = await inSameEvent(import('./ZvChooseFilesDialog.vue'));
    const chosen = await openDialog(
      ZvChooseFilesDialog,
      (finish: (nodes?: FileNode[]) => void) => ({
        ...look,
        onSubmit: finish,
        onClose: finish,
      }),
    ).answer;
    if (chosen) submit?.(chosen);
  },
};
