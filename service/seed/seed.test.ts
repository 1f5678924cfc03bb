/*
 * Fills a drive twice through seedAccount while a test service runs, and compares what each run
 * reports.
 */
import { expect, it, onTestFinished } from 'vitest';
import { startTestService } from '../testing';
import { seedAccount } from '.';

it('fills the account that the user has just created, and only once', async () => {
  const service = await startTestService();
  onTestFinished(() => service.remove());
  await service.addUser('noah');
  await service.addUser('mira');
  const seed = () => seedAccount(service.dataFolder, undefined, 'unused', '');
  // No account is named, so mira is taken, who was added after noah.
  expect(await seed()).toEqual({
    name: 'mira',
    isNew: false,
    added: ['工作', '家庭', '音乐'],
    colleague: 'mira.colleague',
  });
  // The team exists by now, so no colleague is reported.
  expect(await seed()).toEqual({ name: 'mira', isNew: false, added: [] });
  const { accounts, teams } = service.store;
  const { uin } = accounts.byName('kesh', 'mira.colleague')!;
  expect(teams.ofMember(uin).map(({ name }) => name)).toEqual(['设计部']);
}, 120_000);
