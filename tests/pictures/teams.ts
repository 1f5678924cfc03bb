import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { Faults } from '@service/faults';
import { seedAccount } from '@service/seed';
import { addTeam } from '@service/teams/testing';
import { TEST_PASSWORD, type TestService } from '@service/testing';
import { itemNamed, startDesktop } from '../e2e/harness';
import type { Camera } from './index';

const faults = new Faults();

/** The files of a team, as its creator and as a member sees them. */
export async function takeTeams(take: Camera): Promise<void> {
  const dataFolder = mkdtempSync(join(tmpdir(), 'team-pictures-'));
  await seedAccount(dataFolder, 'lin', TEST_PASSWORD, '林一');
  const desktop = await startDesktop({ dataFolder, intercept: faults.intercept });
  try {
    await addTeams(desktop.service);
    const page = await (await desktop.start({ account: 'lin' })).window('app');
    await walkFiles(page, take);
  } finally {
    await desktop.remove();
  }
}

async function addTeams(service: TestService): Promise<void> {
  const lin = await service.signInUser('lin');
  const [ada, ben, cleo] = await Promise.all(['ada', 'ben', 'cleo'].map(service.addUser));
  const team = addTeam(service, '产品设计部', lin, [ben!, cleo!], [ada!]);
  addTeam(service, '读书会', ada!, [lin]);
  const plans = team.addFolder('发布计划', [
    [ada!, 30],
    [ben!, 40],
    [cleo!, 60],
  ]);
  team.addFolder('素材', [[ben!, 50]]);
  team.addFolder('会议记录');
  team.addFolder('第一季度', [], plans);
  for (const name of ['来宾名单.xlsx', '海报.png', '议程.docx', '预算.pdf']) {
    service.addFile(plans, name);
  }
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

async function walkFiles(page: Page, take: Camera): Promise<void> {
  await button(page, '个人云盘').click();
  await page.getByRole('menuitemradio', { name: '产品设计部' }).click();
  await itemNamed(page, '发布计划').waitFor();
  await take(page, 'team-top');
  await itemNamed(page, '发布计划').getByTitle('发布计划').click();
  await itemNamed(page, '第一季度').waitFor();
  await take(page, 'team-folder');
  await itemNamed(page, '海报.png').click({ position: { x: 300, y: 20 } });
  await take(page, 'team-selected');
}
