/** A dialog's "确定": one request at a time, and the dialog closes only when that has succeeded. */
export function useConfirming(
  request: () => Promise<boolean>,
  close: () => void,
): () => Promise<void> {
  let isWaiting = false;
  return async () => {
    if (isWaiting) return;
    isWaiting = true;
    if (await request()) close();
    isWaiting = false;
  };
}
