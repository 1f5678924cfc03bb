import type { FileNode } from '@shared/model/fileNode';
import { openDialog } from '@shared/ui';
import ZvConfirm from '@shared/ui/dialogs/ZvConfirm.vue';

/** Asks before items are deleted for ever. The question stays until `realRemove` says they are gone. */
export function confirmRealRemove(nodes: FileNode[], realRemove: () => Promise<boolean>): void {
  let isSent = false;
  openDialog(ZvConfirm, (close) => ({
    type: 'alert' as const,
    title: '永久删除',
    msg: `确定要永久删除${nodes.length === 1 ? '这个' : '这些'}文件(夹)吗？`,
    desc: '文件将被彻底删除，无法恢复',
    isSevere: true,
    onCancel: () => close(),
    async onOk() {
      if (isSent) return;
      isSent = true;
      if (await realRemove()) close();
      isSent = false;
    },
  }));
}
