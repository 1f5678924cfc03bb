import { bridge } from '@shared/bridge';
import { tellFailure, zvToast } from '@shared/ui';
import type { zvTask } from '@transfer/tasks';

/** Shows what a download has written in the system's file manager. */
export function explore(task: zvTask): void {
  const { fs } = bridge();
  const path = `${task.getDestPath()}/${task.getName()}`;
  fs.pathKinds([path]).then(([kind]) => {
    if (kind !== 'missing') fs.openSaveDirectory(path);
    else zvToast.error({ message: '目标文件已被移动或删除。', duration: 2000 });
  }, tellFailure);
}
