import { createHash } from 'node:crypto';
import type { Page } from 'playwright-core';
import { beforeEach, expect, it } from 'vitest';
import { openDrive, type OpenDrive } from './harness';

let drive: OpenDrive;
let page: Page;

beforeEach(async () => {
  drive = await openDrive({
    fill({ service, user }) {
      service.addFile(user.mainFolder, 'diary.txt', 10);
      const pwd_md5 = createHash('md5').update('opensesame').digest('hex');
      return user.command('PwdAdd', { pwd_md5 });
    },
  });
  ({ page } = drive);
});

const question = () => page.getByRole('dialog', { name: '输入独立密码' });
const diary = () => page.getByRole('option', { name: 'diary.txt' });

async function answer(password: string): Promise<void> {
  await question().getByLabel('独立密码').fill(password);
  await page.keyboard.press('Enter');
}

it('keeps the drive closed until the independent password is given', async () => {
  await answer('short');
  await page.getByText('密码不足6位').waitFor();
  await answer('openbarley');
  await page.getByText('密码错误').waitFor();
  expect(await diary().count()).toBe(0);
  await answer('opensesame');
  await diary().waitFor();
  expect(await question().count()).toBe(0);
});

it('asks once in a session: not after a reload, but after a restart', async () => {
  await answer('opensesame');
  await diary().waitFor();
  await page.reload();
  await diary().waitFor();

  ({ page } = await drive.restart());
  await question().waitFor();
  expect(await diary().count()).toBe(0);
});
