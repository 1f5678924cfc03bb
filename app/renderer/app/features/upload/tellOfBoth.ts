import type { Space } from '@shared/spaces';
import { zvLimit } from '@shared/ui';
import type { FileTask } from '@transfer/upload';
import { createTeller } from './tellOfPlace';

const tell = createTeller();

/**
 * An upload has not replaced the file for which it was meant, because that has changed, or is another
 * member's.
 */
export function tellOfBoth(task: FileTask, space: Space): void {
  const category = task.getFileNode().getCategory();
  const isShared = category === 'sharedir' || category === 'team';
  const reason = isShared ? '在云端已有变动，或不能由你替换' : '在云端已有变动';
  const name = task.getName();
  const ownName = task.getPreUploadInfo()?.common_upload_rsp.filename ?? name;
  const [meant, own] = [name, ownName].map((each) => zvLimit(each));
  const single = `${meant}${reason}，你的版本另存为${own}`;
  void tell(task, space, single, (count) => `${count}个文件${reason}，你的版本已另存`);
}
