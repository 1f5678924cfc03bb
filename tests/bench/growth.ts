/*
 * Runs the same requests on a drive of 100,000 files and on one of 1,000,000, and reports the
 * ratio of their costs. It also reports how long another user waits during heavy requests on the
 * large drive. `measureDrive` fills a drive, starts a service on it in its own process and
 * collects two records, costs and waits. `measureLibraries` adds the costs seen by a client forked
 * into a further process. Emptying the bin comes last.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import Sqlite from 'better-sqlite3';
import { commandNumbers, encodeRequest } from '@protocol';
import { browserCookie, openSession, type TestUser } from '../../service/testing';
import type { Order } from './growth/client';
import { COMMON, fillDrive, RARE } from './growth/fillDrive';
import type { Figure } from './index';
import { longestWait } from './transfer/longestWait';
import { startOwnService } from './transfer/ownService';

const SMALL = 100_000;
const LARGE = 1_000_000;
const ROUNDS = 5;
const LONGEST_WAIT = 200;
/** So long the client may go on with a list after it has shown the first page. */
const REST = 3000;
/** A bin that isn't empty by then stays full. */
const LONGEST_EMPTYING = 10 * 60_000;
/**
 * The keys name the libraries in the figures; the values are sent as `lib_id`.
 */
const libraries = { 文档: 1, 图片: 2 };
const SearchType = { name: 0, text: 10 };

/** What something cost in a drive, and the unit of that. */
type Costs = Record<string, number>;

const client = fileURLToPath(new URL('./growth/client.ts', import.meta.url));

/** What is asked of a drive costs the same in one with ten times as many files, and nobody waits for it. */
export async function* measure(): AsyncGenerator<Figure> {
  const small = await measureDrive(SMALL);
  const large = await measureDrive(LARGE);
  for (const [name, cost] of Object.entries(large.costs)) {
    // The two runs are matched by name, so a cost must be recorded under the same name whatever
    // the size of the drive.
    const before = small.costs[name]!;
    // A cost of 12 ms after 10 ms gives 1.2. Clearing the bin may grow as much as the number of
    // files, tenfold; the others may at most double.
    yield {
      name: `${name}: ${LARGE} files / ${SMALL}`,
      figure: cost / before,
      aim: name.includes('bin') ? 10 : 2,
      better: 'lower',
      note: `${cost.toFixed(1)} / ${before.toFixed(1)}`,
    };
  }
  // Waits are held against a fixed limit and not a ratio; the small drive's wait appears only in
  // the note.
  for (const [name, wait] of Object.entries(large.waits)) {
    yield {
      name: `others' longest wait, ms: ${name}, ${LARGE} files`,
      figure: wait,
      aim: LONGEST_WAIT,
      better: 'lower',
      note: `with ${SMALL} files ${small.waits[name]!.toFixed(0)}`,
    };
  }
}

async function measureDrive(files: number): Promise<{ costs: Costs; waits: Costs }> {
  const { dataFolder, address } = await fillDrive(files);
  const service = await startOwnService(address, dataFolder);
  try {
    const user = await openSession(address, 'sign-in', 'busy');
    const other = await openSession(address, 'register', 'other');
    const costs: Costs = {};
    const waits: Costs = {};
    /** The least of some rounds: whatever else the machine does only adds to it. */
    const least = async (name: string, work: () => Promise<unknown>, rounds = ROUNDS) => {
      // Infinity lets the first round win against nothing. The record is filled in place, so later
      // code can still convert the value.
      costs[name] = Infinity;
      for (let round = 0; round < rounds; round += 1) {
        const start = performance.now();
        await work();
        costs[name] = Math.min(costs[name], performance.now() - start);
      }
    };
    const search = (keyword: string, type: number) =>
      user.command('FileSearchbyKeyWord', { keyword, type });
    await least('search by name, ms', () => search(RARE.name, SearchType.name));
    await least('search by text, ms', () => search(RARE.text, SearchType.text));
    await least('search by name, µs a hit', () => search(COMMON, SearchType.name));
    const { total_number: hits } = await search(COMMON, SearchType.name);
    // Until here the entry holds the milliseconds of a whole search. 50 ms for 2,000 hits become
    // 50 × 1000 / 2000 = 25 µs a hit.
    costs['search by name, µs a hit']! *= 1000 / hits!;

    await measureLibraries({ address, user, costs });

    // The service runs in another process, so only its address can be given here; the cast gets
    // this past the type.
    const headers = { cookie: await browserCookie({ address } as never, user) };
    const allPictures = `${address}/command/${commandNumbers.LibNewPageListGet}`;
    const asked = {
      method: 'POST',
      body: Buffer.from(encodeRequest('LibNewPageListGet', { lib_id: libraries.图片 })),
      headers: { authorization: user.authorization },
    };
    // Functions, so that no work starts before its turn. `nothing` is the wait without any load,
    // to compare the others with.
    const works: Record<string, () => Promise<unknown>> = {
      nothing: () => delay(3000),
      'the clean-up page': async () =>
        (await fetch(`${address}/disk/cleardir`, { headers })).text(),
      searches: () => Promise.all([0, 8, 9, 10].map((type) => search(COMMON, type))),
      // To put its parts together would hold up the process that measures.
      'listing all pictures': async () =>
        (await fetch(allPictures, asked)).body!.pipeTo(new WritableStream()),
    };
    for (const [name, work] of Object.entries(works))
      waits[name] = await longestWait(other, work());
    const clear = () => user.command('DiskRecycleClear', {});
    // Only one round, because a second would find the bin already empty. The cost covers the
    // command up to its answer, while the wait below also covers the time until the last row is
    // gone.
    const clearing = least('clearing the recycle bin, ms', clear, 1);
    const emptying = clearing.then(() => untilEmptied(dataFolder));
    waits['clearing the recycle bin'] = await longestWait(other, emptying);
    return { costs, waits };
  } finally {
    await service.stop();
    rmSync(dataFolder, { recursive: true, force: true });
  }
}

/** The service answers before it has freed a large bin. */
async function untilEmptied(dataFolder: string): Promise<void> {
  // A second, read-only connection to the database that the service is using. Outside a
  // transaction each `get` reads the current state, and it gives `undefined` once no row is left.
  const database = new Sqlite(join(dataFolder, 'drive.db'), { readonly: true });
  const entry = database.prepare('SELECT 1 FROM recycle_bin LIMIT 1');
  const start = performance.now();
  try {
    while (entry.get()) {
      if (performance.now() - start > LONGEST_EMPTYING) throw new Error('The bin is never emptied');
      await delay(100);
    }
  } finally {
    database.close();
  }
}

/** How long it takes until a library is current again after another client's change, and the memory for it. */
async function measureLibraries(drive: { address: string; user: TestUser; costs: Costs }) {
  const { address, user, costs } = drive;
  const folder = mkdtempSync(join(tmpdir(), 'growth-'));
  // The first message of the child says that it is ready. Answers carry no mark of their question,
  // so each `ask` must be awaited before the next is sent, or two would take the same answer.
  const start = async () => {
    const process = fork(client, [address, JSON.stringify(user.tickets), folder]);
    await once(process, 'message');
    return {
      async ask(order: Order | 'memory'): Promise<number> {
        process.send(order);
        const [answer] = (await once(process, 'message')) as [number];
        return answer;
      },
      async end() {
        process.send('end');
        await once(process, 'exit');
      },
    };
  };
  // The lists come whole once. The client that is measured finds them on its disk.
  const first = await start();
  // This client only fills `folder`. It rests before it ends, so that it can finish with the
  // lists, and the second client starts from what it left there.
  for (const library of Object.values(libraries)) await first.ask({ library });
  await delay(REST);
  await first.end();
  const second = await start();
  for (const [name, library] of Object.entries(libraries)) {
    const line = `${name} is current again, ms`;
    costs[line] = Infinity;
    const request = { lib_id: library, count: ROUNDS };
    // One file for each round, so each rename is a new change to a file that hasn't been renamed
    // yet.
    const { FileItem_items: items } = await user.command('LibNewPageListGet', request);
    for (const { file_id, filename } of items!) {
      // Brings the client up to date and lets it settle, so that the time measured after the
      // rename doesn't include older work.
      await second.ask({ library });
      await delay(REST);
      // `a.jpg` becomes `1 a.jpg`. The client is told the new name, by which it can recognise that
      // the change has arrived.
      const awaited = `1 ${filename}`;
      await user.command('DiskFileRename', { file_id, filename: awaited });
      costs[line] = Math.min(costs[line], await second.ask({ library, awaited }));
    }
  }
  await delay(REST);
  const group = [];
  const ungrouped = { library: libraries.图片, group: 1 };
  // The rounds run one after another, as `ask` requires; the least of them counts.
  for (let round = 0; round < ROUNDS; round += 1) group.push(await second.ask(ungrouped));
  costs['a picture group, ms'] = Math.min(...group);
  // Asked last, when this client has worked with both libraries and the groups, so the figure
  // includes what it holds for them.
  costs["memory of the client's engine then, MB"] = await second.ask('memory');
  await second.end();
  rmSync(folder, { recursive: true, force: true });
}
