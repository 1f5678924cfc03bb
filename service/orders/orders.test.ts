/*
 * Tests both ways for an order to be carried out. The first test starts the command-line program
 * again and again while eight uploaders work on a running service, and expects no failure on
 * either side. The second has no service: it holds the claim on a folder itself, sees that the
 * order waits, then releases the claim and sees it done.
 */
import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import Sqlite from 'better-sqlite3';
import { expect, it, onTestFinished } from 'vitest';
import { resultCodes } from '@protocol';
import { claimFolder } from '@base/claimFolder';
import { migrate } from '../store/migrations';
import { mira, sendBlock, service, sha1 } from '../transfer/testing';
import { giveOrder } from '.';

const manage = (dataFolder: string, ...words: string[]) =>
  giveOrder(dataFolder, 'manage', { words, folder: '' });

it('lets orders that come without pause disturb no upload, and none of them fail', async () => {
  const program = ['--import', 'tsx', 'service/manage/program.ts', 'notice', 'bar'];
  // Points the separate processes at the data folder of the service under test.
  const env = { ...process.env, ZYVO_SERVICE_DATA: service.dataFolder };
  // Set once the uploads have ended, even by a failure, as the order loops would otherwise run on.
  let isOver = false;
  const orderOn = async () => {
    let count = 0;
    for (; !isOver; count++) {
      await promisify(execFile)(process.execPath, [...program, `${count}`], { env });
    }
    return count;
  };

  const numbers = Array.from({ length: 2000 }, (_, index) => index);
  const upload = async () => {
    // The eight uploaders share one list. `pop` runs without a pause in between, so each number is
    // uploaded once.
    for (let number = numbers.pop(); number !== undefined; number = numbers.pop()) {
      const content = Buffer.from(`content ${number}`);
      const { check_key } = await mira.command('DiskFileUpload', {
        pdir_key: mira.mainFolder,
        filename: `${number}.txt`,
        file_size: content.length,
        file_sha: sha1(content),
      });
      expect((await sendBlock(mira, check_key, 0, content)).retcode).toBe(resultCodes.done);
    }
  };
  const uploads = Promise.all(Array.from({ length: 8 }, upload)).finally(() => (isOver = true));
  const [counts] = await Promise.all([Promise.all([orderOn(), orderOn()]), uploads]);
  // Each loop must have completed an order, or the test would show nothing about orders beside
  // uploads. A program that exits with an error rejects and fails the test.
  expect(Math.min(...counts)).toBeGreaterThan(0);
  const { total_file_count } = await mira.command('DiskDirQuery', { dir_key: mira.mainFolder });
  expect(total_file_count).toBe(2000);
}, 600_000);

it('carries an order out by itself where no service runs, and beside none that has the folder', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'drive-orders-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const old = new Sqlite(join(folder, 'drive.db'));
  onTestFinished(() => void old.close());
  migrate(old, 1);
  // Plays a service that is just starting: the folder is taken, but no socket answers.
  const starting = claimFolder(folder);
  const order = manage(folder, 'films', 'saved');
  // Half a second allows for several rounds of looking. Undefined means that the order still
  // waits, and version 1 that the database has not been brought up to date meanwhile.
  const early = await Promise.race([order, new Promise((resolve) => setTimeout(resolve, 500))]);
  expect([early, old.pragma('user_version', { simple: true })]).toEqual([undefined, 1]);
  starting.close();
  expect(await order).toContain('save shared films');
  await expect(manage(folder, 'films', 'often')).rejects.toThrow('saved or played');
  // Throws if the orders before, the refused one included, had kept their claim.
  claimFolder(folder, 0).close();
});
