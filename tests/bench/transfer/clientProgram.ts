/*
 * Does hashing, uploads and downloads for a parent process: each message brings a task, and each
 * task is answered by one report. `answer` measures time, memory and delays around `perform`,
 * which passes the wishes to the services, and `ended` turns their events into promises. The delay
 * monitor is shared, so a task should come only after the report on the last one.
 */
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { TransferEvent } from '@bridge';
import { DownloadService } from '@main/download';
import { UploadService } from '@main/upload';
import type { ClientTask, DownloadWish, HashWish, TaskReport, UploadWish } from './clientTask';

/** Uploads and downloads that the main window keeps running at once at most. */
const MOST_AT_ONCE = 8;

const uploads = new UploadService();
const downloads = new DownloadService();
const delays = monitorEventLoopDelay({ resolution: 5 });
let lastTask = 0;

/** The client's transfer services in a process of their own, doing what the benchmark asks. */
process.on('message', (task: ClientTask) => void answer(task));

async function answer(task: ClientTask): Promise<void> {
  uploads.setContext({ uin: task.uin });
  let memory = 0;
  // A task that ends before the first sample reports 0, which leaves the parent's maximum as it
  // is.
  const watch = setInterval(() => (memory = Math.max(memory, process.memoryUsage.rss())), 50);
  delays.reset();
  delays.enable();
  const started = performance.now();
  let failure: string | undefined;
  // A failure becomes part of the report, so that the parent gets its answer in any case.
  const results = await perform(task).catch((error: Error) => {
    failure = error.message;
    return [];
  });
  const milliseconds = performance.now() - started;
  delays.disable();
  clearInterval(watch);
  // The monitor counts in nanoseconds: 12,000,000 are reported as 12 ms.
  const report: TaskReport = {
    failure,
    results,
    milliseconds,
    longestBlock: delays.max / 1e6,
    memory,
  };
  process.send!(report);
}

async function perform(task: ClientTask): Promise<string[][]> {
  if (task.type === 'hash') return hashAll(task.wishes);
  if (task.type === 'upload') await inTurn(task.wishes, upload);
  if (task.type === 'download') await inTurn(task.wishes, download);
  return [];
}

/** The window's calls come one by one, with other work between them. */
async function hashAll(wishes: HashWish[]): Promise<string[][]> {
  const results: Promise<string[]>[] = [];
  for (const wish of wishes) {
    results.push(hash(wish));
    if (results.length % 50 === 0) await nextTurn();
  }
  return Promise.all(results);
}

async function inTurn<Wish>(wishes: Wish[], work: (wish: Wish) => Promise<unknown>): Promise<void> {
  // Reversed, so that `pop` takes the wishes in their order. Of 20 wishes eight start at once, and
  // each runner takes another when its last is done.
  const waiting = [...wishes].reverse();
  const takeNext = async () => {
    for (let next = waiting.pop(); next; next = waiting.pop()) await work(next);
  };
  await Promise.all(Array.from({ length: MOST_AT_ONCE }, takeNext));
}

async function hash({ path, blockSize }: HashWish): Promise<string[]> {
  const { data } = await ended((callback) => {
    uploads.startEncrypt(uploads.createEncrypt(nextTask(), path, callback), blockSize);
  });
  return data.file_sha!;
}

function upload({ path, info }: UploadWish) {
  return ended((callback) => {
    uploads.startUpload(uploads.createUpload(nextTask(), path, info, callback));
  });
}

function download({ folder, info }: DownloadWish) {
  return ended((callback) => {
    // By the same one it goes on after the program has ended.
    const taskId = `bench${folder}/${info.filename}`;
    void downloads.createDownload(taskId, folder, info, false, callback);
    downloads.startDownload(JSON.stringify({ taskId }));
  });
}

type Done = Extract<TransferEvent, { type: 'done' }>;

function ended(start: (callback: (event: TransferEvent) => void) => void): Promise<Done> {
  return new Promise((resolve, reject) => {
    // Other events are passed over, and once the promise is settled, later ones change nothing.
    start((event) => {
      if (event.type === 'done') resolve(event);
      if (event.type === 'fail') reject(new Error(`${event.error.ret} ${event.error.msg}`));
    });
  });
}

/**
 * Counts on across tasks, so that no id comes twice in this process.
 */
function nextTask(): string {
  lastTask += 1;
  return `bench_${lastTask}`;
}
