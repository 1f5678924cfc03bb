/*
 * Opens the information dialog for the given items, loading its component on demand. The dialog is
 * tied to the space of the first item, and an empty list opens nothing.
 */
import { inSameEvent, openDialog } from '@shared/ui';
import { closeWithSpace } from '../closeWithSpace';
import { callerSpace, listOf, type Nodes, type OperatorOptions } from '../operatorOptions';
import { refreshIfOutdated } from '../refreshView';

/** Shows type, size, contents and place of the items. */
export async function fileInfo(items: Nodes, options: OperatorOptions): Promise<void> {
  const fileNodes = listOf(items);
  if (fileNodes.length === 0) return;
  const { default: dialog } = await inSameEvent(import('./ZvFileInfoDialog.vue'));
  const space = callerSpace(options, fileNodes[0]);
  const opened = openDialog(dialog, (finish) => ({
    fileNodes,
    space,
    // A refusal inside the dialog can mean the list behind it is outdated, so the error is passed
    // on to the refresh check.
    onRefused: (error) => refreshIfOutdated(error, options.mod),
    onClose: finish,
  }));
  closeWithSpace(space, opened);
}
