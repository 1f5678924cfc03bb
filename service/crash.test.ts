import { spawn, type ChildProcess } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, expect, it } from 'vitest';
import { openSession, startTestService } from './testing';

const dataFolder = mkdtempSync(join(tmpdir(), 'drive-crash-'));
afterAll(() => rmSync(dataFolder, { recursive: true, force: true }));

it('keeps every acknowledged change and no half of one when it is killed', async () => {
  const { program, address } = await startProgram();
  const user = await openSession(address, 'register', 'mira');
  const tree = await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name: 'tree' });
  for (let number = 0; number < 20; number += 1) {
    await user.command('DiskDirCreate', { pdir_key: tree.dir_key, dir_name: `${number}` });
  }

  const acknowledged: string[] = [];
  const copy = async (round: number) => {
    const dir_name = `copy ${round}`;
    const target = await user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name });
    await user.command('DiskDirFileBatchCopy', {
      dir_list: [{ dir_key: tree.dir_key }],
      dst_pdir_key: target.dir_key,
    });
    acknowledged.push(target.dir_key!);
  };
  const stream = (async () => {
    for (let round = 0; ; round += 1) await copy(round);
  })().catch(() => undefined);
  while (acknowledged.length < 30) await wait(5);
  program.kill('SIGKILL');
  await stream;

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
  expect(acknowledged.map((key) => sizes.get(key))).toEqual(acknowledged.map(() => 21));
  // The change that was under way is there as a whole or not at all.
  expect([...sizes.values()].filter((size) => size !== 0 && size !== 21)).toEqual([]);
  expect(service.store.database.pragma('integrity_check', { simple: true })).toBe('ok');
  await service.close();
});

async function startProgram(): Promise<{ program: ChildProcess; address: string }> {
  const address = `http://127.0.0.1:${await freePort()}`;
  const program = spawn(process.execPath, ['--import', 'tsx', 'service/index.ts'], {
    env: { ...process.env, ZYVO_SERVICE: address, ZYVO_SERVICE_DATA: dataFolder },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  await new Promise<void>((resolve, reject) => {
    program.stdout!.once('data', () => resolve());
    program.once('exit', (code) => reject(new Error(`The service ended with ${code}`)));
  });
  return { program, address };
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
  const { port } = server.address() as AddressInfo;
  await new Promise((resolve) => server.close(resolve));
  return port;
}
