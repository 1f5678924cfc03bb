/*
 * Kills the service, run as a process of its own, in the middle of its work and checks what its
 * data folder holds afterwards. One test streams copies and compares those acknowledged with those
 * found. The other lets a client repeat a large copy through a gate that can swallow an answer and
 * hold connections back until the service runs again. Each test has a fresh data folder, which the
 * helpers that start the service and watch its database read from the shared variable.
 */
import { spawn, type ChildProcess } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, beforeEach, expect, it, onTestFinished } from 'vitest';
import { decodeAnswer, encodeRequest } from '@protocol';
import { RelqSDKJSObject } from '@native/core/network/relqSDKJSObject';
import { freePort } from '@tests/e2e/harness/freePort';
import { openDatabase } from './store/database';
import { openSession, startTestService, type TestUser } from './testing';

let dataFolder: string;
beforeEach(() => void (dataFolder = mkdtempSync(join(tmpdir(), 'drive-crash-'))));
afterEach(() => rmSync(dataFolder, { recursive: true, force: true }));

it('keeps every acknowledged change and no half of one when it is killed', async () => {
  const { program, address } = await startProgram();
  const user = await openSession(address, 'register', 'mira');
  // This folder and its 20 subfolders make the 21 that each whole copy must hold.
  const tree = await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name: 'tree' });
  for (let number = 0; number < 20; number += 1) {
    await user.command('DiskDirCreate', { pdir_key: tree.dir_key, dir_name: `${number}` });
  }

  const acknowledged: string[] = [];
  // Two commands, so a kill between them leaves an empty target. That is why a size of 0 is
  // allowed below, though not for an acknowledged copy.
  const copy = async (round: number) => {
    const dir_name = `copy ${round}`;
    const target = await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name });
    await user.command('DiskDirFileBatchCopy', {
      dir_list: [{ dir_key: tree.dir_key }],
      dst_pdir_key: target.dir_key,
    });
    // Reached only after the copy was answered, so each key here stands for a promise that the
    // service made.
    acknowledged.push(target.dir_key!);
  };
  // Copies without end until the kill breaks a command. The catch turns that into a normal end, so
  // that the stream can be awaited.
  const stream = (async () => {
    for (let round = 0; ; round += 1) await copy(round);
  })().catch(() => undefined);
  while (acknowledged.length < 30) await wait(5);
  // This signal can't be handled, so the service has no chance to finish or tidy up.
  program.kill('SIGKILL');
  await stream;

  // Opens the same folder within the test's own process, which also gives access to the database.
  const service = await startTestService({ dataFolder });
  const again = await service.signInUser('mira');
  const listing = await again.command('DiskDirBatchList', {
    dir_list: [{ dir_key: again.mainFolder }],
  });
  const copies = listing.dir_list![0].dir_list!.filter((item) => item.dir_name !== 'tree');
  const sizes = new Map<string, number>();
  for (const { dir_key } of copies) {
    const { total_dir_count } = await again.command('DiskDirQuery', { dir_key });
    sizes.set(dir_key!, total_dir_count!);
  }
  // A copy that is gone altogether yields undefined here and fails as well.
  expect(acknowledged.map((key) => sizes.get(key))).toEqual(acknowledged.map(() => 21));
  // The change that was under way is there as a whole or not at all.
  expect([...sizes.values()].filter((size) => size !== 0 && size !== 21)).toEqual([]);
  expect(service.store.database.pragma('integrity_check', { simple: true })).toBe('ok');
  await service.close();
});

const FILES = 2000;

/** Kills the service when the promise resolves, and lets it start again before the client's repetition. */
it.each([
  ['before its answer leaves', (answered: Promise<void>) => answered],
  ['in the middle', (_answered: Promise<void>, begun: () => Promise<void>) => begun()],
])('copies each item once when it is killed %s', async (_, momentOf) => {
  // Fills the folder quickly from within the test and closes it before the program opens the same
  // data.
  const filled = await startTestService({ dataFolder });
  const { mainFolder } = await filled.addUser('mira');
  const { key: dir_key } = filled.store.folders.add(
    filled.store.folders.byKey(mainFolder)!,
    'folder',
  );
  filled.addFile(dir_key, 'inside');
  const file_list = filled.store.transaction(() =>
    Array.from({ length: FILES }, (_file, name) => ({
      file_id: filled.addFile(mainFolder, `${name}`).key,
    })),
  );
  await filled.close();

  // Both are replaced after the kill. The gate gets a function, so that it finds the address of
  // the new process.
  let { program, address } = await startProgram();
  const gate = await startGate(() => address);
  const relq = await signInClient(gate.address, await openSession(address, 'sign-in', 'mira'));
  const batch = { dir_list: [{ dir_key }], file_list, dst_pdir_key: mainFolder };
  // Counts the files now, so it must come before the copy is sent.
  const begun = watchForMore();
  // From here on new connections wait, while the one that the client has open still carries its
  // command.
  const answered = gate.loseAnswer();
  const copying = relq.send('DiskDirFileBatchCopy', encodeRequest('DiskDirFileBatchCopy', batch));
  await momentOf(answered, begun);
  program.kill('SIGKILL');
  // The gate opens only once the new process is up, so the client's repetition can't meet a closed
  // port.
  ({ program, address } = await startProgram());
  gate.open();

  const answer = decodeAnswer('DiskDirFileBatchCopy', await copying);
  const results = [...answer.dir_list!, ...answer.file_list!];
  // 2000 files and one folder, each reported as copied.
  expect(results.filter(({ retcode }) => retcode === 0)).toHaveLength(FILES + 1);
  const again = await openSession(address, 'sign-in', 'mira');
  // The 2000 files and the one inside the folder, doubled, are 4002. A batch carried out twice
  // would show more.
  expect(await again.command('DiskUserInfoGet', {})).toMatchObject({
    file_total: 2 * (FILES + 1),
    dir_total: 2,
  });
});

/** Where the client finds the service. Between `loseAnswer` and `open` nothing comes back to it. */
async function startGate(target: () => string) {
  // Connections wait for this promise before they are passed on. `loseAnswer` puts a pending one
  // in its place, and `open` resolves that.
  let isOpen = Promise.resolve();
  let open = () => {};
  let answered: (() => void) | undefined;
  const server = createServer((client) => {
    const pass = async () => {
      await isOpen;
      const service = connect(Number(new URL(target()).port), '127.0.0.1');
      const end = () => [client, service].forEach((socket: Socket) => socket.destroy());
      // When either side ends or fails, both are closed, so the client notices that the service
      // was killed.
      for (const socket of [client, service]) socket.on('error', end).on('close', end);
      client.pipe(service);
      service.on('data', (part) => {
        // While an answer is to be lost, the first bytes from the service are dropped and the
        // connection is cut. To the client it looks as if the service had died before answering.
        if (!answered) client.write(part);
        else {
          answered();
          end();
        }
      });
    };
    void pass();
  }).listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
  onTestFinished(() => void server.close());
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    loseAnswer() {
      isOpen = new Promise((resolve) => (open = resolve));
      return new Promise<void>((resolve) => (answered = resolve));
    },
    open() {
      // Cleared first, so that the answers to the waiting connections get through.
      answered = undefined;
      open();
    },
  };
}

/** On a connection that is open already, so that its first command gets through. */
async function signInClient(address: string, { tickets }: TestUser): Promise<RelqSDKJSObject> {
  const relq = new RelqSDKJSObject(address);
  onTestFinished(() => relq.destroy());
  relq.setLoginType(6);
  const info = { 2: String(tickets.uin), 23: tickets.st, 27: tickets.stkey };
  const ignore = () => {};
  await new Promise<void>((resolve, reject) =>
    relq.getLoginManager().loginMap(info, () => resolve(), reject, ignore, ignore),
  );
  return relq;
}

/** Resolves once the drive holds some more files than now. */
function watchForMore(): () => Promise<void> {
  const database = openDatabase(join(dataFolder, 'drive.db'));
  onTestFinished(() => void database.close());
  const files = database.prepare('SELECT count(*) FROM files').pluck();
  const before = Number(files.get());
  // Another connection sees only what is committed. 100 of 2001 files therefore means that the
  // batch is partly stored, with most of it still to come.
  return async () => {
    while (Number(files.get()) < before + 100) await wait(1);
  };
}

async function startProgram(): Promise<{ program: ChildProcess; address: string }> {
  const address = `http://127.0.0.1:${await freePort()}`;
  // The script's path is relative, so the tests must run from the project's root.
  const program = spawn(process.execPath, ['--import', 'tsx', 'service/index.ts'], {
    env: { ...process.env, ZYVO_SERVICE: address, ZYVO_SERVICE_DATA: dataFolder },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  onTestFinished(() => void program.kill('SIGKILL'));
  // The first output counts as the sign that the service is ready. An exit before it rejects; a
  // later one, as by the kill, changes nothing.
  await new Promise<void>((resolve, reject) => {
    program.stdout!.once('data', () => resolve());
    program.once('exit', (code) => reject(new Error(`The service ended with ${code}`)));
  });
  return { program, address };
}
