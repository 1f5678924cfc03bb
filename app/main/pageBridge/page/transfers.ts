/*
 * Turns the remote upload and download services into what a page calls. Creating registers a job
 * under a handle made here, starting looks it up, and stopping removes it, so a start without an
 * open job throws. Calls are posted; where the page gets no promise for a job's call, its failure
 * comes as a 'fail' event through the job's callback.
 */
import type { DownloadBridge, TransferCallback, UploadBridge } from '@bridge';
import { unblocked, type Posted } from './unblocked';

/** Not -1, which stands for a file that can't be opened. */
const CALL_FAILED = -2;

/** The upload service as a window uses it: nothing that a file needs blocks the page. */
export function windowUploads(service: object): UploadBridge {
  const posted = unblocked(service) as Posted<UploadBridge>;
  // Kept apart from `uploads`, because an encryption and an upload of the same task and path have
  // the same handle and would replace each other in one map.
  const encrypts = new Jobs();
  const uploads = new Jobs();
  return {
    setTotalCallback: (callback) => void posted.setTotalCallback(callback),
    createEncrypt(taskId, path, callback) {
      // Registered before the call is posted, so the handle can be returned and used without
      // waiting for the main process.
      const job = encrypts.add(handleOf(taskId, path), callback);
      posted.createEncrypt(taskId, path, job.report).catch(job.fail);
      return job.handle;
    },
    startEncrypt(handle, blockSize) {
      // Fetched before posting: an unknown handle throws at once, and a late failure goes to this
      // job even if the handle has been taken again.
      const { fail } = encrypts.get(handle);
      posted.startEncrypt(handle, blockSize).catch(fail);
    },
    stopEncrypt(handle) {
      // Removed first, so the failure of a call still under way finds the job closed and is not
      // reported.
      encrypts.remove(handle);
      void posted.stopEncrypt(handle);
    },
    readSmallFiles: (paths) => posted.readSmallFiles(paths),
    withdrawSmallFile: (path) => void posted.withdrawSmallFile(path),
    createUpload(taskId, path, info, callback) {
      const job = uploads.add(handleOf(taskId, path), callback);
      posted.createUpload(taskId, path, info, job.report).catch(job.fail);
      return job.handle;
    },
    startUpload(handle) {
      const { fail } = uploads.get(handle);
      posted.startUpload(handle).catch(fail);
    },
    stopUpload(handle) {
      uploads.remove(handle);
      void posted.stopUpload(handle);
    },
    getVideoInfo: (path) => posted.getVideoInfo(path),
    vipSpeedup: () => void posted.vipSpeedup(),
    // The page needs this answer at once, so it is the one call here that goes directly to the
    // service and blocks.
    isVipSpeed: () => (service as UploadBridge).isVipSpeed(),
  };
}

/** The download service as a window uses it. */
export function windowDownloads(service: object): DownloadBridge {
  const posted = unblocked(service) as Posted<DownloadBridge>;
  const downloads = new Jobs();
  return {
    setTotalCallback: (callback) => void posted.setTotalCallback(callback),
    createDownload(taskId, folder, info, overwrite, callback, formerName) {
      // The handle holds the task alone, so a task has one open download at a time.
      const { handle, report } = downloads.add(JSON.stringify({ taskId }), callback);
      const created = posted.createDownload(taskId, folder, info, overwrite, report, formerName);
      // The page gets this promise, so a failed creation rejects it and does not come through the
      // callback as well.
      return created.catch((error: unknown) => {
        downloads.remove(handle);
        throw error;
      });
    },
    startDownload(handle) {
      const { fail } = downloads.get(handle);
      posted.startDownload(handle).catch(fail);
    },
    stopDownload(handle) {
      downloads.remove(handle);
      void posted.stopDownload(handle);
    },
    discardDownload: (copy) => void posted.discardDownload(copy),
    makeFolder: (copy, isAnew) => posted.makeFolder(copy, isAnew),
    findDownloaded: (copy) => posted.findDownloaded(copy),
    forgetDownloads: (ids) => void posted.forgetDownloads(ids),
    keepDownloads: (ids) => void posted.keepDownloads(ids),
  };
}

function handleOf(taskId: string, path: string): string {
  // Task '1' with path '/a' gives `{"fileID":"/a","taskId":"1"}`. Jobs are found by this exact
  // text, so the order of the keys matters.
  return JSON.stringify({ fileID: path, taskId });
}

interface Job {
  handle: string;
  report: TransferCallback;
  /** Ends the job with what a call threw, unless it is over already. */
  fail: (error: unknown) => void;
}

/** The jobs that have not ended, so that the failure of a call finds its task. */
class Jobs {
  private readonly open = new Map<string, Job>();

  add(handle: string, callback: TransferCallback): Job {
    // Compares the job itself, not just the handle: once another job has taken the handle, the old
    // one can neither close it nor report a failure.
    const isOpen = (): boolean => this.open.get(handle) === job;
    const job: Job = {
      handle,
      report: (event) => {
        // Closed before the callback runs, so a callback may create a job with the same handle and
        // keep it. Only 'process' events leave a job open.
        if (event.type !== 'process' && isOpen()) this.remove(handle);
        // Events are passed on even after the job has ended; only `fail` falls silent then.
        callback(event);
      },
      fail: (error) => {
        const msg = error instanceof Error ? error.message : String(error);
        if (isOpen()) job.report({ type: 'fail', error: { ret: CALL_FAILED, msg } });
      },
    };
    this.open.set(handle, job);
    return job;
  }

  get(handle: string): Job {
    const job = this.open.get(handle);
    if (!job) throw new Error(`There is no job to start: ${handle}`);
    return job;
  }

  remove(handle: string): void {
    // An unknown handle is ignored, so stopping twice or after the end does no harm.
    this.open.delete(handle);
  }
}
