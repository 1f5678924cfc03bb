/*
 * Runs two kinds of tasks in a test service and checks what they leave behind after restarts,
 * refusals, stops and lack of places. `writing` turns each input name into a file of the drive and
 * notes how many it has taken in; `crawling` notes nothing and only shows who gets a place and who
 * loses it. Each test starts tasks through a queue, then polls, because a queue begins work only
 * after the current turn of the event loop.
 */
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resultCodes } from '@protocol';
import type { ServiceCore } from '../part';
import type { Caller } from '../rights';
import { Tasks } from '../store/tasks';
import { startTestService, type TestService, type TestUser } from '../testing';
import type { RunningTask, TaskQueue } from '.';

type Writing = RunningTask<string[], number>;

let service: TestService;
let user: TestUser;
let caller: Caller;
let queue: TaskQueue<string[], number>;
let crawling: TaskQueue<string, never>;
/** What has begun in it. */
let begun: string[];
/** The tasks that have come to the name "pause", at which they wait until they are stopped. */
let paused: Writing[];
/**
 * While true, a task stops at the name "pause"; the restart test clears it so that the same input
 * can run through.
 */
let pauses: boolean;

/** Makes a file of each name, whose content is its name. */
async function write(core: ServiceCore, task: Writing): Promise<void> {
  for (const [index, name] of task.input.entries()) {
    // The state counts finished names: with state 1 the name at index 0 is skipped and work goes
    // on at index 1.
    if (index < (task.state ?? 0)) continue;
    const path = join(task.folder, 'next');
    await (name === 'link' ? symlink(process.execPath, path) : writeFile(path, name));
    if (name === 'pause' && pauses) {
      paused.push(task);
      await once(task.signal, 'abort');
      // A closed service leaves the task listed, so the run ends here. A forgotten task is gone
      // from the list and goes on, to prove that its file is kept out.
      if (core.store.tasks.list('writing', caller.uin).length > 0) return;
    }
    // Noted with the intake itself, so that a refused note keeps the file out too.
    const alongside = () => task.note(index + 1);
    await core.intake.take(task, { path, folderKey: user.mainFolder, name, alongside });
  }
}

async function start(dataFolder?: string): Promise<void> {
  paused = [];
  begun = [];
  service = await startTestService({
    dataFolder,
    // Runs at each start, so a restarted service gets new queues under the same names, by which
    // the stored tasks are found.
    moreParts(core) {
      crawling = core.tasks.define('crawling', {
        parallel: 2,
        givesWay: { least: 1, within: 100 },
        async run(task) {
          const { input, signal } = task;
          begun.push(input);
          // Set before the wait, which spans several looks of 100 ms; progress stays 0, so the
          // task would otherwise count as slow.
          task.keepsPlace = input === 'arriving';
          if (task.keepsPlace) await wait(500, undefined, { signal });
          else if (input === 'long') await wait(500, undefined, { signal });
          else if (input !== 'quick') await once(signal, 'abort');
        },
      });
      queue = core.tasks.define('writing', { parallel: 2, run: (task) => write(core, task) });
      return [];
    },
  });
}

beforeEach(async () => {
  pauses = true;
  await start();
  user = await service.addUser('mira');
  caller = { uin: user.tickets.uin, session: '', proof: {} };
});
afterEach(() => service.remove());

const until = (check: () => boolean) => vi.waitUntil(check, { timeout: 20_000, interval: 10 });

/**
 * Works right after `retry` too, since that sets the status back to 'open' before it returns.
 */
async function endOf(id: number) {
  await until(() => queue.find(caller, id)!.status !== 'open');
  return queue.find(caller, id)!;
}

function names(): string[] {
  const { files, folders } = service.store;
  return files.list(folders.byKey(user.mainFolder)!.id).map(({ name }) => name);
}

it('goes on after a restart, and takes each file in once, as an upload', async () => {
  const id = queue.start(caller, ['a', 'pause', 'z']);
  await until(() => paused.length === 1);
  // Kept here because `start` replaces `paused` with an empty list.
  const [{ folder }] = paused;
  await service.close();
  pauses = false;
  await start(service.dataFolder);
  expect(await endOf(id)).toMatchObject({ status: 'done', state: 3 });
  expect(names()).toEqual(['a', 'pause', 'z']);
  await until(() => !existsSync(folder));

  user = await service.signInUser('mira');
  const { feed_list } = await user.command('GetRecentFeedDayList', {});
  const { file_list } = feed_list![0].feed_items![0].feed_detail!;
  const download = await user.command('DiskFileBatchDownload', { file_list, download_type: 16 });
  expect(await (await fetch(download.file_list![0].download_url!)).text()).toBe('z');
  // Each file holds its own name: 1 + 5 + 1 = 7 bytes.
  expect(await user.command('DiskUserInfoGet', {})).toMatchObject({ used_space: 7 });
});

it('stops a task for its starter alone, and lets nothing more of it arrive', async () => {
  const id = queue.start(caller, ['a', 'pause']);
  await until(() => paused.length === 1);
  const stranger = { ...caller, uin: caller.uin + 1 };
  queue.forget(stranger, id);
  expect(queue.find(stranger, id)).toBeUndefined();
  expect(queue.list(caller)).toMatchObject([{ id, status: 'open' }]);
  queue.forget(caller, id);
  // The folder goes only after the run has ended, so the names are not read too early.
  await until(() => !existsSync(paused[0].folder));
  expect(names()).toEqual(['a']);
});

it('says why a task failed, and goes on from there when it is tried again', async () => {
  const setQuota = service.store.database.prepare('UPDATE accounts SET total_space = ?');
  // 'a' takes 1 of the 3 bytes; the 5 of 'large' no longer fit. The retry goes on at 'large', with
  // state 1.
  setQuota.run(3);
  const id = queue.start(caller, ['a', 'large', 'link']);
  expect(await endOf(id)).toMatchObject({ status: 'failed', retcode: resultCodes.noSpaceLeft });
  setQuota.run(1024 ** 3);
  queue.retry(caller, id);
  expect(await endOf(id)).toMatchObject({ status: 'failed', retcode: resultCodes.notAllowed });
  expect(names()).toEqual(['a', 'large']);
});

it('gives up a task with which the service has died again and again', async () => {
  const id = queue.start(caller, ['a']);
  // Comes before the queue first looks for work, so the task fails without a run.
  service.store.tasks.setStarts(id, 3);
  expect(await endOf(id)).toMatchObject({ status: 'failed', retcode: resultCodes.serviceFault });
  expect(names()).toEqual([]);
});

it("runs only so many at once, and doesn't let one account take all turns", async () => {
  const other = { ...caller, uin: (await service.addUser('other')).tickets.uin };
  for (const starter of [caller, caller, other]) queue.start(starter, ['pause']);
  await until(() => paused.length >= 2);
  // With one of two places taken, the first account already holds as many as are free, so its
  // second task waits. Sorted, as either may pause first.
  expect(paused.map((task) => task.caller.uin).sort()).toEqual([caller.uin, other.uin].sort());
});

it('lets a task that hardly moves give way to one that waits, and go on afterwards', async () => {
  const others = [await service.addUser('second'), await service.addUser('third')];
  crawling.start(caller, 'slow');
  await until(() => begun.length === 1);
  crawling.start({ ...caller, uin: others[0].tickets.uin }, 'slower');
  crawling.start({ ...caller, uin: others[1].tickets.uin }, 'quick');
  // 'slow' began first and gives way first; having rested, it comes after 'quick'.
  await until(() => begun.length === 4);
  expect(begun).toEqual(['slow', 'slower', 'quick', 'slow']);
});

it('never stops a task that waits for nobody outside any more', async () => {
  const others = [await service.addUser('second'), await service.addUser('third')];
  const callers = [user, ...others].map(({ tickets }) => ({ ...caller, uin: tickets.uin }));
  const names = ['arriving', 'arriving', 'quick'];
  const ids = callers.map((starter, index) => crawling.start(starter, names[index]));
  await until(() => ids.every((id, index) => crawling.find(callers[index], id)!.status === 'done'));
  // A stopped task would begin again and add a fourth entry.
  expect(begun).toEqual(names);
});

it('ends tasks that start from nothing whenever they have given way to each other', async () => {
  // One account gets one place here, so the three take turns. After three rests a task holds out
  // until its ninth look, some 800 ms or more, which covers the 500 it needs.
  for (let count = 0; count < 3; count += 1) crawling.start(caller, 'long');
  await until(() => crawling.list(caller).every(({ status }) => status === 'done'));
});

it('forgets no task over a clock that leaps ahead', async () => {
  const day = 24 * 60 * 60 * 1000;
  const { id } = await endOf(queue.start(caller, []));
  // Shares the database, but its clock runs a year ahead, far beyond the seven days.
  new Tasks(service.store.database, () => Date.now() + 365 * day).removeEnded('writing', 7 * day);
  expect(queue.find(caller, id)).toBeDefined();
});
