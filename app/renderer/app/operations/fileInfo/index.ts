import { openDialog } from '@shared/ui';
import { listOf, type Nodes, type OperatorOptions } from '../operatorOptions';

/** Shows type, size, contents and place of the items. */
export async function fileInfo(items: Nodes, _options?: OperatorOptions): Promise<void> {
  const fileNodes = listOf(items);
  if (fileNodes.length === 0) return;
  const { default: dialog } = await import('./ZvFileInfoDialog.vue');
  openDialog(dialog, (close) => ({ fileNodes, onClose: close }));
}
