import { openDialog, zvConfirm } from '@shared/ui';
import type { Conflict, ConflictAnswer } from './conflictCheck';
import ZvUploadConflict from './ZvUploadConflict.vue';

/**
 * Asks what becomes of an item whose name is taken. Nothing when the user stops the transfer, here or in
 * the list. Once the safebox has `locked`, its items are named no more: that ends the question with its reason.
 */
export async function popConflictTip(
  conflict: Conflict,
  locked: AbortSignal,
  cancelled = new AbortController().signal,
): Promise<ConflictAnswer | undefined> {
  const over = AbortSignal.any([locked, cancelled]);
  let ticked = false;
  while (!over.aborted) {
    const { answer, close } = openDialog(
      ZvUploadConflict,
      (finish: (answer?: ConflictAnswer) => void) => ({
        ...conflict,
        ticked,
        onSubmit: finish,
        onCancel(applyall: boolean) {
          ticked = applyall;
          finish();
        },
      }),
      { isOfWindow: true },
    );
    over.addEventListener('abort', close);
    const given = await answer;
    if (!over.aborted && (given || (await makeSure(over)))) return given;
  }
  locked.throwIfAborted();
  return undefined;
}

function makeSure(over: AbortSignal): Promise<boolean> {
  return new Promise((resolve) => {
    zvConfirm.info({
      title: '停止传输',
      msg: '该操作将取消所有传输',
      desc: '确定要这么做吗？',
      destroys: true,
      ok: () => resolve(true),
      cancel: () => resolve(false),
      shown: ({ close }) => over.addEventListener('abort', close),
    });
  });
}
