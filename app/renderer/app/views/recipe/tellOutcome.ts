import { tellFailure, zvToast } from '@shared/ui';

/** Says how a request ended, and answers whether it was carried out. */
export async function tellOutcome(
  request: PromiseLike<unknown>,
  success: string,
): Promise<boolean> {
  try {
    await request;
  } catch (error) {
    tellFailure(error);
    return false;
  }
  zvToast.ok(success);
  return true;
}
