/** What the user is told of an item that can't be used as asked. The dialogs load on first use. */
import type { SdkError } from '@bridge';
import type { FileNode } from '@shared/model/fileNode';
import { inSameEvent, openDialog, type OpenDialog } from '@shared/ui';

export interface FileNotice {
  fileNode: FileNode;
  desc: string;
  btnText?: string;
  /** What is offered first, in place of what its other button does. */
  firstText?: string;
}

interface FileNoticeOptions extends FileNotice {
  submit?: () => void;
  first?: () => void;
  shown?: (dialog: OpenDialog<unknown>) => void;
}

export interface Appeal {
  /** At least one; the first names them all. */
  fileNodes: readonly FileNode[];
  /** Of the refused request. */
  error: SdkError;
  operation: 'share' | 'preview';
}

/** One item with a line of explanation and a button, which calls `submit`; or two, the main one for `first`. */
export const fileNoticeDialog = {
  async show({ submit, first, shown, ...notice }: FileNoticeOptions): Promise<void> {
    const { default: dialog } = await inSameEvent(import('./ZvFileNoticeDialog.vue'));
    const opened = openDialog(dialog, (finish: (wish?: () => void) => void) => ({
      ...notice,
      onSubmit: () => finish(submit),
      onFirst: () => finish(first),
      onClose: () => finish(),
    }));
    shown?.(opened);
    (await opened.answer)?.();
  },
};

/** The service has blocked the items, or the user's sharing; leads to the appeal form. */
export const zvAppealDialog = {
  async show(appeal: Appeal): Promise<void> {
    const { default: dialog } = await inSameEvent(import('./ZvAppealDialog.vue'));
    await openDialog(dialog, (close) => ({ ...appeal, onClose: close })).answer;
  },
};
