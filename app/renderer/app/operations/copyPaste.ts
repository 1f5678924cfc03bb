import { bridge } from '@shared/bridge';
import type { FileNode } from '@shared/model/fileNode';

/** Whether what lies on the system's clipboard can be pasted into the folder. */
export function pasteAvaliable(_target?: FileNode | null): boolean {
  // Only files of other programs get there so far.
  return bridge().clipboard?.getPasteValue()?.type === 'file';
}
