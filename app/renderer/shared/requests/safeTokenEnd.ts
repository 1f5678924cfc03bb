import type { SdkError } from '@bridge';
import { resultCodes } from '@protocol/resultCodes';

let listener = () => {};

/** Whichever request learns that the safebox has locked, its store is to know. */
export function whenSafeTokenEnds(locked: () => void): void {
  listener = locked;
}

export function noticeTokenEnd(failure: unknown): void {
  if ((failure as SdkError | undefined)?.ret === resultCodes.safeTokenEnded) listener();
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
