import type { SdkError } from '@bridge';
import { resultCodes } from '@protocol/resultCodes';
import { reword, silence } from '../base/failureText';

/**
 * Items of a team don't exist for those who are out of it, nor for members who were taken off them. These know that
 * there was something, and shall not take it for lost.
 */
const signs = new Map<number | undefined, string | undefined>([
  [resultCodes.notInTeam, undefined],
  [resultCodes.folderGone, '文件夹已被删除，或你已无权查看'],
  [resultCodes.fileGone, '文件已被删除，或你已无权查看'],
]);

let listener = () => {};
let lostTeam: number | undefined;

/** Whichever request to a team is refused as if the user were no member, its store is to know. */
export function whenTeamRefuses(refused: () => void): void {
  listener = refused;
}

/** The user has been told that they are out of this team. What it still refuses them says nothing new. */
export function keepQuietAbout(teamUin: number | undefined): void {
  lostTeam = teamUin;
}

/** Takes a promise, or a list that may answer twice, as it is, and notices its refusal. */
export function noticed<Answer extends PromiseLike<unknown>>(
  answer: Answer,
  teamUin?: number,
): Answer {
  const notice = (failure: unknown) => noticeRefusal(failure, teamUin);
  if (answer instanceof Promise) {
    answer.catch(notice);
    return answer;
  }
  return {
    then: (received: () => void, failed?: (failure: unknown) => void) =>
      answer.then(received, (failure) => {
        notice(failure);
        failed?.(failure);
      }),
  } as unknown as Answer;
}

function noticeRefusal(failure: unknown, teamUin?: number): void {
  const code = (failure as SdkError | undefined)?.ret;
  if (!signs.has(code)) return;
  if (teamUin !== undefined && teamUin === lostTeam) return silence(failure);
  const text = signs.get(code);
  if (text) reword(failure, text);
  listener();
}
