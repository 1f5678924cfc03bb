import { failureText } from '@shared/base/failureText';
import { zvToast } from '@shared/ui';

/** Says how a request ended, and answers whether it was carried out. */
export async function tellOutcome(
  request: PromiseLike<unknown>,
  success: string,
): Promise<boolean> {
  try {
    await request;
  } catch (error) {
    zvToast.error(failureText(error));
    return false;
  }
  zvToast.ok(success);
  return true;
}
