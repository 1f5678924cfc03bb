/*
 * Measures how fast a client lists a folder of 100,000 entries, against an HTTP service in the
 * same process that answers from bodies encoded beforehand. The first client starts without a
 * folder of its own and lists everything; the clients after it are given its folder, and are timed
 * on their first answer in each sort order. Most figures are divided by the time of a plain sort
 * of the same names, which makes them comparable between machines. The last client pages through
 * the list twice to show whether memory grows.
 */
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { signInClient, type TestClient } from '@main/sdk/testing';
import type { JsonEnvelope, LoadParams, SdkReadbale } from '@bridge/records';
import { loadCoreSdk } from '@native/api/core';
import { commandNumbers, decodeRequest, encodeAnswer, type FileItem } from '@protocol';
import type { Figure } from './index';

const ENTRIES = 100_000;
const PAGE = 100;
/**
 * PAGES times PAGE has to equal ENTRIES, here 1000 * 100, so that the walk in memoryGrowth ends
 * exactly with the last entry.
 */
const PAGES = 1000;
/** A service doesn't put such a list together in less. */
const SERVICE_TIME = 500;
const DOCUMENTS = 1;
const FOLDER = 'f01d';

/**
 * The base of all requests: the measurements replace only the sort field or the start.
 */
const byName = { start: 0, count: PAGE, sortField: 2, sortReverse: true };
const listFolder = ({ disk }: TestClient, params: LoadParams): SdkReadbale<JsonEnvelope> =>
  disk.fetchDirFileBatchList(FOLDER, params);
const listLibrary = ({ disk }: TestClient, params: LoadParams): SdkReadbale<JsonEnvelope> =>
  disk.fetchLibFileList(DOCUMENTS, 0, {}, params);

/** Only libraries are sorted by size. */
const orders = [
  { name: 'name', sortField: 2 },
  { name: 'time', sortField: 1 },
  { name: 'size', sortField: 4, list: listLibrary },
];

const tickets = { uin: 10001, st: 'st', stkey: 'stkey' };

/** A folder with 100,000 entries, against a plain sort of its names. */
export async function measure(): Promise<Figure[]> {
  const files = Array.from({ length: ENTRIES }, (_, index) => fileItem(index));
  const service = await startService(files);
  const address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  // The sort is synchronous; the async wrapper only makes it fit bestOf.
  const sort = await bestOf(3, async () => plainSort(files));

  const first = await signInClient(address, tickets);
  const delay = monitorEventLoopDelay({ resolution: 5 });
  delay.enable();
  // Two answers are awaited: the first page, then the whole list. The second includes the
  // SERVICE_TIME that the service waits before it sends a large body.
  const [firstPage, everything] = await answerTimes(first, byName, 2);
  delay.disable();
  // The library is listed once here too, so that the client that later sorts it by size isn't the
  // first in this folder to ask for it. The delay monitor is already off, so this doesn't count as
  // waiting of the main thread.
  await answerTimes(first, byName, 2, listLibrary);
  // The histogram counts in nanoseconds.
  const block = delay.max / 1e6;
  first.close(true);

  const figures: Figure[] = [
    {
      name: 'first page of an unknown folder / all of it',
      figure: firstPage / everything,
      aim: 0.5,
      better: 'lower',
      note: `${firstPage.toFixed(0)} ms / ${everything.toFixed(0)} ms`,
    },
  ];
  for (const { name, sortField, list = listFolder } of orders) {
    // Each run signs in a new client, so that nothing an earlier run held in memory helps it.
    // Signing in and fetching the path happen before the clock in answerTimes starts. If the runs
    // take 40, 35 and 38 ms and the plain sort 100 ms, the figure is 0.35.
    const time = await bestOf(3, async () => {
      const client = await signInClient(address, tickets, first.folder);
      await client.disk.fetchDirPath(FOLDER);
      const [firstAnswer] = await answerTimes(client, { ...byName, sortField }, 1, list);
      client.close(true);
      return firstAnswer;
    });
    figures.push({
      name: `first of ${ENTRIES / PAGE} pages by ${name} / plain sort`,
      figure: time / sort,
      aim: 0.5,
      better: 'lower',
      note: `${time.toFixed(0)} ms / ${sort.toFixed(0)} ms`,
    });
  }

  const client = await signInClient(address, tickets, first.folder);
  await answerTimes(client, byName, 2);
  const growth = await memoryGrowth(client);
  client.close();
  service.close();
  return [
    ...figures,
    {
      name: 'longest wait of the main thread / plain sort',
      figure: block / sort,
      aim: 0.5,
      better: 'lower',
      note: `${block.toFixed(0)} ms while the folder is listed for the first time`,
    },
    {
      name: `memory after ${PAGES} pages / before`,
      figure: growth,
      aim: 1.1,
      better: 'lower',
    },
  ];
}

async function bestOf(times: number, run: () => Promise<number>): Promise<number> {
  // Other work on the machine can only add time, so the smallest value is the least disturbed one.
  let best = Infinity;
  for (let time = 0; time < times; time += 1) best = Math.min(best, await run());
  return best;
}

/** Milliseconds until each of the list's answers. */
function answerTimes(
  client: TestClient,
  params: LoadParams,
  answers: number,
  list = listFolder,
): Promise<number[]> {
  const started = performance.now();
  const times: number[] = [];
  return new Promise((resolve, reject) => {
    // This callback runs once for each answer of the list, unlike that of a promise, which settles
    // once. Awaiting the list instead would lose the later answers.
    list(client, params).then(() => {
      times.push(performance.now() - started);
      // Ask only for as many answers as the list gives: with fewer, the promise stays open.
      // Answers beyond that number are still added to the array but resolve nothing.
      if (times.length === answers) resolve(times);
    }, reject);
  });
}

async function memoryGrowth(client: TestClient): Promise<number> {
  const walk = async () => {
    // The first page has been shown before, so the walk starts at entry 100 and makes 999
    // requests, the last at 99,900.
    for (let start = PAGE; start < PAGES * PAGE; start += PAGE) {
      await answerTimes(client, { ...byName, start }, 1);
    }
  };
  // The first walk fills whatever is kept after a page has been read. Only what the second adds to
  // that counts as growth.
  await walk();
  const before = process.memoryUsage().rss;
  await walk();
  return process.memoryUsage().rss / before;
}

function plainSort(files: FileItem[]): number {
  const { compareNames } = loadCoreSdk();
  const started = performance.now();
  // A copy is sorted, since the next run needs the names unsorted again: an array already in order
  // takes far fewer comparisons.
  [...files].sort((left, right) => compareNames(left.filename!, right.filename!));
  return performance.now() - started;
}

function fileItem(index: number): FileItem {
  // 7919 shares no factor with 100,000, so each number below ENTRIES comes up exactly once, in
  // scattered order. Index 13 gives 102,947 % 100,000 = 2947, and with it "文件2947.jpg" and a size
  // of 38,311.
  const shuffled = (index * 7919) % ENTRIES;
  return {
    file_id: index.toString(16).padStart(32, '0'),
    pdir_key: FOLDER,
    filename: `${index % 3 ? '文件' : 'File '}${shuffled}${index % 2 ? '.jpg' : '.docx'}`,
    file_size: shuffled * 13,
    file_cursize: shuffled * 13,
    file_sha: 'a'.repeat(40),
    file_ctime: 1.6e12 + index,
    file_mtime: 1.6e12 + shuffled,
    file_version: 1,
  };
}

/** Answers the sign-in, the one folder and the one library, so that only the client is measured. */
function startService(files: FileItem[]): Promise<Server> {
  // The single page carries the total of the whole folder too.
  const listing = { retcode: 0, dir_key: FOLDER, total_file_count: ENTRIES, finish_flag: true };
  const session = { 2: '10001', 39: 'ticket', 40: String(Date.now() / 1000 + 3600) };
  const info = Object.entries(session).map(([key, value]) => ({ key: Number(key), value }));
  const listed = (file_list: FileItem[]): Record<number, Uint8Array | undefined> => ({
    [commandNumbers.RelqLogin]: encodeAnswer('RelqLogin', { login_type: 6, info }),
    [commandNumbers.DiskDirBatchList]: encodeAnswer('DiskDirBatchList', {
      dir_list: [{ ...listing, file_list }],
    }),
    [commandNumbers.LibNewPageListGet]: encodeAnswer('LibNewPageListGet', {
      FileItem_items: file_list,
    }),
    [commandNumbers.LibDirPathGet]: encodeAnswer('LibDirPathGet', {
      items: [{ dir_key: FOLDER }],
    }),
  });
  // Both sets are encoded once, before any clock starts, so that the requests don't pay for it.
  const [all, firstPage] = [listed(files), listed(files.slice(0, PAGE))];
  const server = createServer((request, response) => {
    // The number of the command is the last part of the path.
    const command = Number(request.url!.split('/').at(-1));
    const chunks: Buffer[] = [];
    request.on('data', (chunk: Buffer) => chunks.push(chunk));
    request.on('end', () => {
      const isPage = wantsPage(command, Buffer.concat(chunks));
      // A command that isn't in the table has no body and is answered with an error code in the
      // header.
      const body = (isPage ? firstPage : all)[command];
      // Only the whole list is larger than this; pages and the small answers leave without a wait.
      const wait = body && body.length > 1e6 ? SERVICE_TIME : 0;
      setTimeout(() => {
        response.writeHead(200, {
          'x-ret': body ? '0' : '400002',
          'content-length': body?.length ?? 0,
        });
        response.end(body);
      }, wait);
    });
  });
  // Port 0 lets the system choose a free one, which measure reads from the server's address.
  return new Promise((resolve) => server.listen(0, '127.0.0.1', () => resolve(server)));
}

/**
 * A request with a count other than 0 gets a page, one without gets the whole list. The start
 * isn't looked at: whichever page is asked for, the first 100 entries come. For the other commands
 * both sets hold the same answer.
 */
function wantsPage(command: number, body: Buffer): boolean {
  if (command === commandNumbers.LibNewPageListGet) {
    return Boolean(decodeRequest('LibNewPageListGet', body).request.count);
  }
  if (command !== commandNumbers.DiskDirBatchList) return false;
  return Boolean(decodeRequest('DiskDirBatchList', body).request.dir_list?.[0].count);
}
