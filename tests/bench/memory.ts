import { mkdtempSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { seedAccount } from '@service/seed';
import { TEST_PASSWORD } from '@service/testing';
import { switchTo, processesOf, startDesktop } from '../e2e/harness';
import type { Figure } from './index';
import { createBareBrowser } from './startup/bareBrowser';

const ROUNDS = 10;
const REST = 10_000;

/** What the signed-in client takes at rest, and whether going through its views makes it grow. */
export async function measure(): Promise<Figure[]> {
  const dataFolder = mkdtempSync(join(tmpdir(), 'memory-'));
  await seedAccount(dataFolder, 'lin', TEST_PASSWORD, '林一');
  const desktop = await startDesktop({ dataFolder });
  const bare = await createBareBrowser();
  try {
    const browser = await bare.start();
    await delay(REST);
    const least = await memoryOf(bare.dataFolder);
    await browser.close();

    const client = await desktop.start({ account: 'lin' });
    const page = await client.window('app');
    await page.getByRole('heading', { name: '注册成功' }).waitFor();
    await page.keyboard.press('Enter');
    await delay(REST);
    const idle = await memoryOf(desktop.dataFolder);

    const after: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await visitEveryView(page);
      after.push(await restingMemory(page, desktop.dataFolder));
    }
    return [
      {
        name: 'memory of the idle client / bare browser',
        figure: idle / least,
        aim: 1.4,
        better: 'lower',
        note: `${Math.round(idle)} MB, ${Math.round(least)} MB`,
      },
      {
        name: 'memory after the tenth round through all views / after the second',
        figure: after[ROUNDS - 1]! / after[1]!,
        aim: 1.1,
        better: 'lower',
        note: `${after.map(Math.round).join(' ')} MB`,
      },
    ];
  } finally {
    await desktop.remove();
    await bare.remove();
  }
}

async function visitEveryView(page: Page): Promise<void> {
  await visitMenu(page);
  await switchTo(page, '设计部');
  await visitMenu(page);
  await switchTo(page, '个人云盘');
}

async function visitMenu(page: Page): Promise<void> {
  const views = page.getByRole('navigation', { name: '导航' }).getByRole('button');
  for (let view = 0; view < (await views.count()); view++) {
    await views.nth(view).click();
    await delay(400);
  }
}

async function restingMemory(page: Page, dataFolder: string): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  await session.detach();
  await delay(3000);
  return memoryOf(dataFolder);
}

/** Megabytes of all processes over a data folder; what several share counts once. */
async function memoryOf(dataFolder: string): Promise<number> {
  const sizes = (await processesOf(dataFolder)).map(async (pid) => {
    const rollup = await readFile(`/proc/${pid}/smaps_rollup`, 'utf8').catch(() => '');
    return Number(/^Pss:\s+(\d+)/m.exec(rollup)?.[1] ?? 0) / 1024;
  });
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}
