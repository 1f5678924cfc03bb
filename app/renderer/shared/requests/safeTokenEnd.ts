import type { SdkError } from '@bridge';
import { resultCodes } from '@protocol/resultCodes';

let listener = () => {};

/** Whichever request learns that the safebox has locked, its store is to know. */
export function whenSafeTokenEnds(locked: () => void): void {
  listener = locked;
}

/** For requests about the safebox. Any other is refused so when it meets what another machine has moved in. */
export function noticeTokenEnd(failure: unknown): void {
  if ((failure as SdkError | undefined)?.ret === resultCodes.safeTokenEnded) listener();
}

export function bringsSafeToken(data: object = {}): boolean {
  return 'safe_token' in data || 'local_safe_token' in data;
}

/** The request's answer or failure, as it is. */
export async function noticingTokenEnd<Answer>(request: Promise<Answer>): Promise<Answer> {
  try {
    return await request;
  } catch (failure) {
    noticeTokenEnd(failure);
    throw failure;
  }
}
