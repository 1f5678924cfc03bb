import { zvLimit, zvToast } from '@shared/ui';
import type { FileTask } from '@transfer/upload';

let unread = 0;
let takeBack = () => {};

/**
 * An upload has not replaced the file for which it was meant, because that has changed, or is another
 * member's. The user may be in another program, so the message waits for them, unless it names
 * something of the safebox.
 */
export function tellOfBoth(task: FileTask): void {
  const category = task.getFileNode().getCategory();
  const isShared = category === 'sharedir' || category === 'team';
  const reason = isShared ? '在云端已有变动，或不能由你替换' : '在云端已有变动';
  const name = task.getName();
  const ownName = task.getPreUploadInfo()?.common_upload_rsp.filename ?? name;
  const [meant, own] = [name, ownName].map((each) => zvLimit(each));
  const single = `${meant}${reason}，你的版本另存为${own}`;
  if (category === 'safebox') return zvToast.info({ message: single, duration: 10_000 });
  takeBack();
  unread += 1;
  zvToast.info({
    message: unread === 1 ? single : `${unread}个文件${reason}，你的版本已另存`,
    until: new Promise<void>((resolve) => (takeBack = resolve)),
    actionText: '知道了',
    actionClick: () => (unread = 0),
  });
}
