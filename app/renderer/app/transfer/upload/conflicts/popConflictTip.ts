import { openDialog, zvConfirm } from '@shared/ui';
import type { ConflictAnswer } from './conflictCheck';
import ZvUploadConflict from './ZvUploadConflict.vue';

/** Asks what becomes of an item whose name is taken. Nothing when the user stops the transfer. */
export async function popConflictTip(
  conflictName: string,
  isFolder: boolean,
  mayReplace: boolean,
): Promise<ConflictAnswer | undefined> {
  let ticked = false;
  const ask = () =>
    openDialog(ZvUploadConflict, (finish: (answer?: ConflictAnswer) => void) => ({
      conflictName,
      isFolder,
      mayReplace,
      ticked,
      onSubmit: finish,
      onCancel(applyall: boolean) {
        ticked = applyall;
        finish();
      },
    })).answer;
  for (;;) {
    const answer = await ask();
    if (answer || (await makeSure())) return answer;
  }
}

function makeSure(): Promise<boolean> {
  return new Promise((resolve) => {
    zvConfirm.info({
      title: '停止传输',
      msg: '该操作将取消所有传输',
      desc: '确定要这么做吗？',
      ok: () => resolve(true),
      cancel: () => resolve(false),
    });
  });
}
