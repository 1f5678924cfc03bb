import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, it, onTestFinished } from 'vitest';
import { startTestService } from '../testing';

const FILES = 10_000;

it('saves a folder once when the service restarts just after its copy has appeared', async () => {
  let service = await startTestService();
  onTestFinished(() => service.remove());
  const [owner, guest] = await Promise.all([service.addUser('mira'), service.addUser('tom')]);
  const made = { pdir_key: owner.mainFolder, dir_name: 'trip' };
  const { dir_key } = await owner.command('DiskDirCreate', made);
  service.store.transaction(() => {
    for (let number = 0; number < FILES; number += 1) service.addFile(dir_key!, `${number}.bin`, 1);
  });
  const { share_key } = await owner.command('ZyvoShareAddV2', {
    dir_list: [{ dir_key }],
    file_list: [{ file_id: service.addFile(owner.mainFolder, 'plan.bin', 1).key }],
  });
  const dst_pdir_key = guest.mainFolder;
  const task = await guest.command('ZyvoSharePartSaveData', { share_key, dst_pdir_key });
  const target = service.store.folders.byKey(dst_pdir_key)!;
  while (service.store.folders.count(target.id) === 0) await nextTurn();

  await service.close();
  service = await startTestService({ dataFolder: service.dataFolder });
  const back = await service.signInUser('tom');
  while ((await back.command('ZyvoShareSaveProgressQuery', task)).status !== 100);
  expect(service.store.folders.count(target.id)).toBe(1);
  expect(await back.command('DiskUserInfoGet', {})).toMatchObject({ used_space: FILES + 1 });
}, 120_000);
