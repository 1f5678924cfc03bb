/*
 * Runs one desktop client in turn against two services whose accounts share their numbers, and
 * checks that neither the session cookie nor an unfinished upload crosses over. The other service
 * starts from a backup of the first one's database, so an account number cannot tell them apart.
 * The client starts with the first, then with the other, then with the first again, where the
 * upload that was cut off has to finish.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { Faults } from '@service/faults';
import { jumpAddress, startTestService, type TestService } from '@service/testing';
import {
  cloudTree,
  desktopForTest,
  dropPaths,
  namedService,
  openTransferList,
  taskRow,
  writeTree,
} from './harness';

it('gives another service of the same host nothing that was meant for the first', async () => {
  const faults = new Faults();
  const desktop = await desktopForTest({ ...(await namedService()), intercept: faults.intercept });
  const { service, user, home, serviceAddress } = desktop;
  const stranger = await serviceWithSameAccounts(service);
  const { mainFolder } = await stranger.signInUser('mira');
  writeTree(home, { 'diary.txt': 'x'.repeat(300_000) });

  const first = await desktop.start();
  const page = await first.window('app');
  await signInPages(page, await jumpAddress({ address: serviceAddress }, user));
  expect(await cookieNames(page, serviceAddress)).toContain('zyvo_session');
  // Infinity keeps the upload failing until faults.clear(), so the task is still unfinished when
  // the client stops.
  faults.plan('/upload', { kind: 'cut' }, Infinity);
  await dropPaths(page, [join(home, 'diary.txt')]);
  await openTransferList(page);
  await taskRow(page, 'diary.txt').waitFor();
  await first.stop();

  const elsewhere = await desktop.start({
    serviceAddress: stranger.address.replace('127.0.0.1', 'zyvo.localhost'),
  });
  const other = await elsewhere.window('app');
  // Browsers match cookies by host name and not by port, so a cookie left over from the first
  // service would reach this one too.
  expect(await cookieNames(other, serviceAddress)).not.toContain('zyvo_session');
  await openTransferList(other);
  await other.getByText('当前没有任务记录').first().waitFor();
  expect(cloudTree(stranger, mainFolder)).toEqual({});
  await elsewhere.stop();

  faults.clear();
  await (await desktop.start()).window('app');
  await expect.poll(() => Object.keys(cloudTree(service, user.mainFolder))).toEqual(['diary.txt']);
});

/** A service is free to give its accounts the numbers that they have elsewhere. */
async function serviceWithSameAccounts({ store }: TestService): Promise<TestService> {
  const dataFolder = mkdtempSync(join(tmpdir(), 'stranger-'));
  await store.database.backup(join(dataFolder, 'drive.db'));
  const service = await startTestService({ dataFolder });
  onTestFinished(() => service.remove());
  return service;
}

/** As a page of the service does that the client frames. */
async function signInPages(page: Page, address: string): Promise<void> {
  // The promise's resolve function serves as both handlers: an answer that is no picture ends in
  // an error event, though its cookies are stored by then.
  await page.evaluate(
    (src) =>
      new Promise((onerror) => Object.assign(new Image(), { onerror, onload: onerror, src })),
    address,
  );
}

async function cookieNames(page: Page, address: string): Promise<string[]> {
  return (await page.context().cookies(address)).map(({ name }) => name);
}
