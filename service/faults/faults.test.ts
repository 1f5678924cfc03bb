/*
 * Checks that planned faults hit just the requests they were meant for, and what each leaves
 * behind in the service. The steps build on one another: every folder made stays, and each listing
 * is compared with all that came before.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type TestService, type TestUser } from '../testing';
import { Faults } from './index';

const faults = new Faults();
let service: TestService;
let user: TestUser;

beforeAll(async () => {
  service = await startTestService({ intercept: faults.intercept });
  user = await service.addUser('unlucky');
});
afterAll(() => service.remove());

const makeFolder = (dir_name: string) =>
  user.command('DiskDirCreate', { pdir_key: user.mainFolder, dir_name });
const listNames = async () => {
  const dir_list = [{ dir_key: user.mainFolder, sort_field: 1 }];
  const answer = await user.command('DiskDirBatchList', { dir_list });
  return answer.dir_list![0].dir_list!.map((item) => item.dir_name);
};

it('makes exactly the planned requests fail, as planned', async () => {
  // Three plans for one command are used up in this order, one by each request, so the fourth
  // request goes through.
  faults.plan('DiskDirCreate', { kind: 'refuse', code: 1019 });
  faults.plan('DiskDirCreate', { kind: 'cut' });
  faults.plan('DiskDirCreate', { kind: 'lose answer' });
  await expect(makeFolder('refused')).rejects.toMatchObject({ ret: 1019 });
  await expect(makeFolder('cut')).rejects.toMatchObject({ code: 'ECONNRESET' });
  await expect(makeFolder('lost')).rejects.toMatchObject({ code: 'ECONNRESET' });
  await makeFolder('made');
  // The client sees the same error for `cut` and `lost`, but only the latter was carried out. This
  // listing is also the answer that the stale one repeats below.
  expect(await listNames()).toEqual(['lost', 'made']);

  await makeFolder('new');
  faults.plan('DiskDirBatchList', { kind: 'stale answer' });
  expect(await listNames()).toEqual(['lost', 'made']);
  expect(await listNames()).toEqual(['lost', 'made', 'new']);

  const letGo = faults.hold('DiskDirCreate');
  const making = makeFolder('held');
  // Only the creating command is held. Listings still pass, and they show that the held request
  // has not been carried out.
  expect(await listNames()).toEqual(['lost', 'made', 'new']);
  letGo();
  await making;
  await makeFolder('next');
  expect(await listNames()).toEqual(['held', 'lost', 'made', 'new', 'next']);
});
