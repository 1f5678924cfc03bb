import type { FileNode } from '@shared/model/fileNode';
import { zvConfirm } from '@shared/ui';
import { subjectOf } from '@operations/remove/removalQuestion';
import { tellOfRestore } from '@operations/runBatch';

/** Asks before items are deleted for ever. The question stays until `realRemove` says they are gone. */
export function confirmRealRemove(nodes: FileNode[], realRemove: () => Promise<boolean>): void {
  zvConfirm.alert({
    title: '永久删除',
    msg: `确定要永久删除${nodes.length === 1 ? '这个' : '这些'}文件(夹)吗？`,
    item: subjectOf(nodes),
    desc: '文件将被彻底删除，无法恢复',
    isSevere: true,
    ok: () => !tellOfRestore() && realRemove(),
  });
}
