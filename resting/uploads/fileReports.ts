/*
 * Reports how a file's upload ended: measurements for every outcome, a detailed log for a failure,
 * and one event for the size. Form uploads get a single measurement and other modes more. A file
 * within a folder is also passed on to `uploadStats`.
 */
import { report } from '@shared/base/report';
import type { ErrorInfo } from '@transfer/tasks/vocabulary';
import { engineCodes } from './retMsgs';
import { speedTest } from './speedTest';
import { uploadStats } from './uploadStats';
import type { WebFileTask } from './webFileTask';

const MIB = 1024 * 1024;
/**
 * From large to small, since the first match wins: 120 MiB is reported as over 100 MB. The bound
 * itself doesn't count, so exactly 1 MiB falls through to `upload_less_1MB`.
 */
const sizeEvents: [above: number, event: string][] = [
  [1024 * MIB, 'upload_over_1GB'],
  [500 * MIB, 'upload_over_500MB'],
  [100 * MIB, 'upload_over_100MB'],
  [50 * MIB, 'upload_over_50MB'],
  [10 * MIB, 'upload_over_10MB'],
  [MIB, 'upload_over_1MB'],
];

/** The measurements of a file that is done or has failed, and a failure's log. */
export function reportFileEnd(task: WebFileTask): void {
  const error = task.getErrorInfo();
  const measure = (id: number, code: number, delay = 100) =>
    report.md({ id, code, type: 0, delay });
  if (task.getUploadMode() === 'form') measure(180000729, error.ret ?? 0);
  else {
    measure(180000723, error.ret ?? 0);
    measure(180000730, task.isFileExist() ? 1 : 0);
    if (task._scan_speed && task.getSize() > 50 * MIB) {
      // The code field carries the number of processor cores here, and the delay field the scan
      // speed.
      measure(183000188, navigator.hardwareConcurrency || 0, task._scan_speed);
    }
  }
  // When no answer came, the network is probed first and the log waits for the outcome, good or
  // bad. `error` is the one from before, but state, progress and speed are read only when the log
  // is written.
  if (error.ret === engineCodes.noAnswer) {
    void speedTest
      .detectNetwork()
      .then(() => 'ok', JSON.stringify)
      .then((outcome) => reportFailure(task, error, [`detect_upload_network:${outcome}`]));
  } else if (error.ret) reportFailure(task, error, []);
  report.hot(sizeEvents.find(([above]) => task.getSize() > above)?.[1] ?? 'upload_less_1MB');
  if (task.getParent()?.getType() === 'dir') uploadStats.statSingleTask(task);
}

function reportFailure(task: WebFileTask, { ret, msg }: ErrorInfo, probe: string[]): void {
  // `JSON.stringify` leaves out undefined values, which keeps the upload key, all the proof a
  // piece needs, out of the log.
  const answer = { ...task.getPreUploadInfo(), upload_key: undefined };
  const lines = [
    '[err_info]\n',
    `error.msg:${msg}`,
    `error.ret:${ret}`,
    `file_name:${task.getName()}`,
    `file_size:${task.getSize()}`,
    `upload_processed:${task.getProcessed()}`,
    `file_sha:${task.getSha() ?? null}`,
    `upload_mode:${task.getUploadMode()}`,
    `state:${task.getState()}`,
    `speed:${task.getSpeed()}`,
    `has_do_pause:${task._has_do_pause}`,
    ...probe,
    `[pre_upload_info]\n${JSON.stringify(answer, null, '\t')}`,
    `[process log]\n${task.getLog().join('\n')}`,
  ];
  report.log({ key: `quelm.upload.${ret}`, log: lines.map((line) => `\n${line}`) });
}
