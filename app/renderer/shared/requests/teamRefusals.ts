import type { SdkError } from '@bridge';
import { resultCodes } from '@protocol/resultCodes';
import { silence } from '../base/failureText';

/** Items of a team don't exist for those who are out of it. */
const signs: (number | undefined)[] = [
  resultCodes.notInTeam,
  resultCodes.folderGone,
  resultCodes.fileGone,
];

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
  if (!signs.includes((failure as SdkError | undefined)?.ret)) return;
  if (teamUin !== undefined && teamUin === lostTeam) silence(failure);
  else listener();
}
