/*
 * Polls a conversion task every two seconds, shows its progress in the box and returns how it
 * ended. Cancelling the box ends the polling and also asks the service to terminate the task.
 */
import type { SdkError } from '@bridge';
import type { BoxedWork } from '@kit/progress';
import { pause } from '@shared/base/pause';
import { request } from '@shared/requests/request';
import { isOutage, outlastRestart } from '@transfer/tasks';

const POLL_INTERVAL = 2000;
const MOST_RETRIES = 3;
const ENDED_SILENTLY = -2;

export type Outcome =
  | { kind: 'finished'; fileId?: string }
  | { kind: 'failed'; error?: SdkError }
  | { kind: 'stopped' };

/** Asks how far the service's task is until it has ended, or the user has cancelled it. */
export async function followConversion(box: BoxedWork, task_id?: string): Promise<Outcome> {
  const data = { task_id };
  const terminate = () =>
    void outlastRestart(() => request.webapp({ name: 'PdfConvertTerminate', data })).catch(
      () => {},
    );
  // The user may have cancelled while the order was under way. A signal that has already aborted
  // fires no event, so the listener alone would miss it.
  if (box.cancelled.aborted) terminate();
  else box.cancelled.addEventListener('abort', terminate);
  for (let retries = 0; !box.cancelled.aborted; await pause(POLL_INTERVAL, box.cancelled)) {
    // A failed request becomes an answer without a status, which then counts as 0 below.
    const answer: { status?: number; file_id?: string; error?: SdkError } = await outlastRestart(
      () => request.webapp({ name: 'PdfConvertProgress', data }),
      () => !box.cancelled.aborted,
    ).catch((error: SdkError) => ({ error }));
    const { status = 0 } = answer;
    if (box.cancelled.aborted) break;
    if (status >= 100) return { kind: 'finished', fileId: answer.file_id };
    // Answers of 0 or less are tolerated three times in all, as progress doesn't reset the count;
    // the fourth ends the task. If that one is -2, the outcome is 'stopped' and nothing is told,
    // otherwise it is 'failed'. An outage isn't counted but fails at once.
    if (status > 0) box.update(status);
    else if (retries < MOST_RETRIES && !isOutage(answer.error)) retries += 1;
    else if (status === ENDED_SILENTLY) break;
    else return { kind: 'failed', error: answer.error };
  }
  return { kind: 'stopped' };
}
