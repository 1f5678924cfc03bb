/*
 * Drives the page through a copy, a share, an addition to a group and a restore while the answers
 * to the matching commands are lost. Before each action `lose` plans the fault for that one
 * command, then the test waits for the page to report success and asks the service itself how
 * often the work was done. The steps build on each other: `Many` is copied, shared and put into
 * the group before it is deleted and restored.
 */
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { addGroup } from '@service/groups/testing';
import {
  button,
  chooseFromMenu,
  fillDrive,
  goTo,
  itemNamed,
  openDrive,
  type OpenDrive,
} from './harness';

const FILES = 60;

async function filesIn({ user }: OpenDrive, dir_key: string): Promise<number> {
  return (await user.command('DiskDirQuery', { dir_key })).total_file_count!;
}

it('copies, shares and restores once where answers are lost, and says that it worked', async () => {
  const faults = new Faults();
  const contents = Array.from({ length: FILES }, (_, number) => [
    `Many/${number}.txt`,
    `${number}`,
  ]);
  // Set inside `fill`, because the group can only be made once the service and its user exist;
  // read near the end to count what arrived.
  let groupKey = '';
  const drive = await openDrive({
    intercept: faults.intercept,
    async fill(desktop) {
      await fillDrive(desktop, { ...Object.fromEntries(contents), 'Copies/': '' });
      groupKey = (await addGroup(desktop.service, 'trip', desktop.user)).key;
    },
  });
  const { page, user } = drive;
  const listing = await user.command('DiskDirBatchList', {
    dir_list: [{ dir_key: user.mainFolder }],
  });
  // The keys are taken by position, so the listing has to give `Copies` before `Many`.
  const [copies, many] = listing.dir_list![0].dir_list!.map(({ dir_key }) => dir_key!);
  const open = (name: string) => itemNamed(page, name).getByTitle(name).click();
  const lose = (name: Parameters<typeof faults.plan>[0]) =>
    faults.plan(name, { kind: 'lose answer' }, 2);

  await open('Many');
  await itemNamed(page, '0.txt').waitFor();
  await page.keyboard.press('Control+a');
  await page.keyboard.press('Control+c');
  await page.getByRole('navigation', { name: '路径' }).getByText('全部').click();
  await open('Copies');
  lose('DiskDirFileBatchCopy');
  await page.keyboard.press('Control+v');
  await page.getByText('复制成功').waitFor();
  // A repeated copy that added its files again would make 120 here.
  expect(await filesIn(drive, copies)).toBe(FILES);

  await page.getByRole('navigation', { name: '路径' }).getByText('全部').click();
  lose('ZyvoShareAddV2');
  await chooseFromMenu(page, 'Many', '分享');
  const dialog = page.getByRole('dialog', { name: '分享' });
  const address = await dialog.getByRole('link').innerText();
  const { item } = await user.command('ZyvoShareList', {});
  // Comparing the whole list also shows that no second link was made.
  expect(item!.map(({ raw_url }) => raw_url)).toEqual([address]);
  await button(dialog, '关闭弹窗').click();

  lose('ShareDirDirFileCopyFromZyvo');
  await chooseFromMenu(page, 'Many', '添加到共享组');
  await page.getByRole('radio', { name: 'trip' }).check({ force: true });
  await button(page.getByRole('dialog'), '确定').click();
  await page.getByText('共享成功').waitFor();
  const group = await user.command('DiskDirQuery', { dir_key: groupKey });
  expect(group).toMatchObject({ total_dir_count: 1, total_file_count: FILES });

  await user.command('DiskDirFileBatchDelete', { dir_list: [{ dir_key: many }] });
  await goTo(page, '回收站');
  lose('DiskRecycleDirFileBatchRestore');
  await chooseFromMenu(page, 'Many', '还原');
  await page.getByText('已成功还原到原路径').waitFor();
  // Counted under the old key, so the restore has to bring back the same folder with its 60 files.
  expect(await filesIn(drive, many)).toBe(FILES);
});
