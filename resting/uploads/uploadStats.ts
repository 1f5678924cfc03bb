import { constants } from '@shared/base/constants';
import { cookie } from '@shared/base/cookie';
import { serviceAddress } from '@shared/base/serviceAddress';
import { support } from './support';
import type { DirTask } from './dirTask';
import { uploadConfig } from './uploadConfig';
import type { WebFileTask } from './webFileTask';

type UploadTask = WebFileTask | DirTask;

const uin = parseInt((cookie.get('uin') ?? '').replace(/^[oO0]*/, ''), 10) || 0;
const usualActions = { single: 2, batch: 4 };
const actionsByBiz: Record<string, typeof usualActions> = { inbox: { single: 9, batch: 10 } };

/** Tells the service how files and batches have travelled. */
export const uploadStats = {
  addBatchTasks(tasks: UploadTask[]): void {
    const batch = new WebBatch(tasks);
    for (const task of tasks) batch.addEvent(task);
  },

  statSingleTask(task: UploadTask, action = usualActions.single): void {
    if (!isFileTask(task)) return;
    const { uploaded_data_len = 0, channel_list } = task.getPreUploadInfo();
    const { ret = 0, msg = '' } = task.getErrorInfo();
    const size = task.getSize();
    sendRecord({
      t_action: action,
      t_err_code: ret,
      t_total_size: size - uploaded_data_len,
      t_file_name: task.getFileNode().getName(),
      t_file_size: size,
      t_file_sha: task.getSha() ?? '',
      t_file_id: task.getFileNode().getId(),
      t_conn_num: channel_list?.length ?? (size <= uploadConfig.fragmentSize ? 1 : 0),
      t_flash_upload: task.isFileExist() ? 1 : 0,
      t_total_delay: task.getSpendTime(),
      t_err_msg: msg,
      t_ack_packet_delay: task.getScanSpendTime(),
      t_ctl_packet_delay: task.isSubTask() ? 1 : 0,
      t_data_packet_dalay: support.webassembly() ? 2 : 1,
    });
  },
};

/** Measures one submission. One that was paused, stopped or spared a transfer says nothing of speed. */
class WebBatch {
  private readonly _t_actions = actionsByBiz[uploadConfig.biz] ?? usualActions;
  private readonly _total: number;
  private readonly _total_size: number;
  private readonly _batch_id: string | number | undefined;
  private _dirty = false;
  private _done_cnt = 0;
  private _start_time: number | undefined;
  private _has_error = false;
  private _conn_num = 0;

  constructor(tasks: UploadTask[]) {
    this._total = tasks.length;
    this._total_size = tasks.reduce((sum, task) => sum + task.getSize(), 0);
    this._batch_id = tasks[0]?.getBatchInfo().batch_id;
  }

  addEvent(task: UploadTask): void {
    task.$on('statechange', (_, state) => {
      if (state === 'pause' || state === 'stop') this._dirty = true;
      if (state === 'readying') this._start_time ??= performance.now();
      if (state === 'error') this._has_error = true;
      if (state === 'done') this.countDone(task);
      if (state !== 'error' && state !== 'done') return;
      uploadStats.statSingleTask(task, this._t_actions.single);
      this.endBatchStat();
    });
  }

  private countDone(task: UploadTask): void {
    const file = isFileTask(task) ? task : (task.getSubDoneTasks()[0] as WebFileTask | undefined);
    this._dirty ||= task.isFileExist();
    this._conn_num ||= file?.getPreUploadInfo().channel_list?.length ?? 0;
    this._done_cnt += 1;
  }

  private endBatchStat(): void {
    if (this._dirty || this._total_size === 0 || this._done_cnt !== this._total) return;
    this._dirty = true;
    sendRecord({
      t_action: this._t_actions.batch,
      t_err_code: this._has_error ? 1 : 0,
      t_total_size: this._total_size,
      t_file_size: this._total_size,
      t_conn_num: this._conn_num,
      t_total_delay: Math.round(performance.now() - (this._start_time ?? performance.now())),
      t_batch_num: this._total,
      t_batch_id: this._batch_id,
      t_extend2: this._done_cnt,
    });
  }
}

function isFileTask(task: UploadTask): task is WebFileTask {
  return task.getType() === 'file';
}

function sendRecord(fields: object): void {
  const record = {
    t_terminal: constants.BROWSER.isMobile ? 'H5' : 'WEB',
    t_network: 5,
    t_uin: uin,
    t_report_time: Math.floor(Date.now() / 1000),
    t_app_ver: '3.0.0.0',
    t_file_name: 0,
    t_file_sha: '',
    t_err_msg: '',
    t_ack_packet_delay: 0,
    t_extend2: '',
    ...fields,
  };
  fetch(serviceAddress('/vantor_report/zyvo?op=all'), {
    method: 'POST',
    credentials: 'include',
    headers: { 'content-type': 'multipart/form-data' },
    body: JSON.stringify({ count: 1, data: [record] }),
  }).catch(() => {});
}
