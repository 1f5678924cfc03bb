import { expect, it, onTestFinished } from 'vitest';
import { startTestService } from '../testing';
import { seedAccount } from '.';

it('fills the account that the user has just created, and only once', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  await service.addUser('noah');
  await service.addUser('mira');
  const seed = () => seedAccount(service.dataFolder, undefined, 'unused', '');
  expect(await seed()).toEqual({ name: 'mira', isNew: false, added: ['工作', '家庭', '音乐'] });
  expect((await seed()).added).toEqual([]);
}, 120_000);
