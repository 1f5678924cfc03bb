import { failureText } from '@shared/base/failureText';
import { showWhile, zvToast } from '@shared/ui';

/** Says how a request ended, and answers whether it was carried out. */
export async function tellOutcome(
  request: PromiseLike<unknown>,
  success: string,
): Promise<boolean> {
  try {
    await showWhile(request);
  } catch (error) {
    zvToast.error(failureText(error));
    return false;
  }
  zvToast.ok(success);
  return true;
}
