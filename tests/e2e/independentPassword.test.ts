/*
 * Tests the second password that stands between a signed-in user and the drive: asking for it,
 * refusing it, dropping it and managing it from the account menu. Before a test starts, a new
 * drive is opened whose account has one file and the password "opensesame", so the test begins at
 * the question. The helpers read the shared `page` when they are called, which is why a restart
 * has to assign it anew. Seeing diary.txt is the sign that the drive is open.
 */
import { createHash } from 'node:crypto';
import type { Page } from 'playwright-core';
import { beforeEach, expect, it } from 'vitest';
import { manage } from '@service/manage';
import { accessibilityFaults, openDrive, type OpenDrive } from './harness';

let drive: OpenDrive;
let page: Page;

beforeEach(async () => {
  drive = await openDrive({
    fill({ service, user }) {
      service.addFile(user.mainFolder, 'diary.txt', 10);
      // The command takes the MD5 digest in hex, not the password itself.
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
  // Five characters fall short of the six required. "openbarley" is long enough, so it gets as far
  // as being compared and fails there.
  await answer('short');
  await page.getByText('密码不足6位').waitFor();
  await answer('openbarley');
  await page.getByText('密码错误').waitFor();
  expect(await diary().count()).toBe(0);
  await answer('opensesame');
  await diary().waitFor();
  await question().waitFor({ state: 'detached' });
});

it('lets in whoever had the forgotten password taken away', async () => {
  await page.getByRole('button', { name: '忘记密码' }).click();
  await page.getByText('npm run manage password').waitFor();
  await page.getByRole('button', { name: '我知道了' }).click();
  await manage(drive.service.store, ['password', 'mira', 'off']);
  // The question is still on screen, so it needs an answer. "forgotten" was never the password,
  // yet it opens the drive now that the account has none.
  await answer('forgotten');
  await diary().waitFor();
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

it('is changed, removed and set anew from the account menu', async () => {
  const field = (name: string) => page.getByLabel(name, { exact: true });
  const confirm = async (outcome: string) => {
    await page.getByRole('button', { name: '确定' }).click();
    await page.getByText(outcome, { exact: true }).waitFor();
  };
  const choose = async (name: string) => {
    await page.getByRole('button', { name: 'mira' }).click();
    await page.getByRole('menuitem', { name: '安全与隐私' }).hover();
    expect(await accessibilityFaults(page)).toEqual([]);
    await page.getByRole('menuitem', { name }).click();
  };
  await answer('opensesame');

  await choose('修改独立密码');
  await field('输入当前密码').fill('opensesame');
  await field('输入新密码').fill('openbarley');
  // Only the repetition is still empty at this point, so the two entries differ.
  await confirm('两次输入的新密码不一致');
  expect(await accessibilityFaults(page)).toEqual([]);
  await field('再次输入新密码').fill('openbarley');
  await confirm('独立密码修改成功');

  await choose('修改独立密码');
  // The former password must now fail for deletion too, which shows that the change took effect.
  await field('输入当前密码').fill('opensesame');
  await page.getByRole('tab', { name: '删除密码' }).click();
  await confirm('密码错误');
  await field('输入当前密码').fill('openbarley');
  await confirm('独立密码已删除');
  await page.reload();
  await diary().waitFor();

  await choose('开启独立密码');
  await confirm('密码为空');
  // Exactly six characters, the least allowed, and none of them ASCII: the length must count
  // characters, and the digest must come out the same when the password is set and when it is
  // asked for.
  await field('输入独立密码').fill('芝麻开门芝麻');
  await field('确认密码').fill('芝麻开门芝麻');
  await page.keyboard.press('Enter');
  await page.getByText('独立密码设置成功').waitFor();

  ({ page } = await drive.restart());
  await answer('openbarley');
  await page.getByText('密码错误').waitFor();
  await answer('芝麻开门芝麻');
  await diary().waitFor();
});
