import type { SdkError } from '@bridge';
import type { CommandName } from '@protocol';
import { resultCodes } from '@protocol/resultCodes';

let listener = () => {};

/** Whichever request learns that the safebox has locked, its store is to know. */
export function whenSafeTokenEnds(locked: () => void): void {
  listener = locked;
}

/**
 * The drive's own commands bring no token. Refused so, they have met what another machine has moved into
 * the safebox, which may be open here.
 */
export function noticeTokenEnd(failure: unknown, command = ''): void {
  const isLocked = (failure as SdkError | undefined)?.ret === resultCodes.safeTokenEnded;
  if (isLocked && !command.startsWith('Disk')) listener();
}

/** The request's answer or failure, as it is. */
export async function noticingTokenEnd<Answer>(
  request: Promise<Answer>,
  command?: CommandName,
): Promise<Answer> {
  try {
    return await request;
  } catch (failure) {
    noticeTokenEnd(failure, command);
    throw failure;
  }
}
