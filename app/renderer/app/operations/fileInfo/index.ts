import { openDialog } from '@shared/ui';
import { callerSpace, listOf, type Nodes, type OperatorOptions } from '../operatorOptions';

/** Shows type, size, contents and place of the items. */
export async function fileInfo(items: Nodes, options: OperatorOptions = {}): Promise<void> {
  const fileNodes = listOf(items);
  if (fileNodes.length === 0) return;
  const { default: dialog } = await import('./ZvFileInfoDialog.vue');
  openDialog(dialog, (close) => ({
    fileNodes,
    space: callerSpace(options, fileNodes[0]),
    onClose: close,
  }));
}
