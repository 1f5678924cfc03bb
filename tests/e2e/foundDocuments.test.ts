/*
 * Searches the drive for words inside documents, opens the finds in a fake office program, and
 * checks that a saved change reaches the cloud. `officeDesktop` puts its own `xdg-open` and `gio`
 * ahead of the system's, and each opening adds a line to a list that `opened` polls. That list
 * only grows, so the counts handed to `opened` run on through the test. The last part shows that
 * someone who may only read a team folder isn't offered to edit.
 */
import { createHash } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it, onTestFinished } from 'vitest';
import { TeamLevel } from '@service/store/teams';
import { addTeam } from '@service/teams/testing';
import { chooseFromMenu, cloudTree, goTo, itemNamed, openDrive, switchTo } from './harness';

/**
 * `expect.poll` gives up after a second by default, too soon for a change that passes through the
 * client and the service.
 */
const patiently = { timeout: 60_000, interval: 100 };
const written = (name: string) =>
  readFileSync(join(import.meta.dirname, '../samples/written', name));

/** A desktop with a program for word documents, which notes what it is to open. */
function officeDesktop() {
  const bin = mkdtempSync(join(tmpdir(), 'programs-'));
  onTestFinished(() => rmSync(bin, { recursive: true }));
  const list = join(bin, 'opened');
  writeFileSync(list, '');
  const program = (name: string, script: string) =>
    writeFileSync(join(bin, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  program('xdg-open', `echo "$1" >> "${list}"`);
  // The type is whatever follows the last dot of the fourth argument: a path to contract.odt gives
  // odt, which has a default application, while one to budget.ods gives ods, which has none.
  program(
    'gio',
    `case "$*" in
      info*) echo "standard::content-type: \${4##*.}" ;;
      "mime odt") echo "Default application for odt: writer.desktop" ;;
      *) echo "No default applications for $2" ;;
    esac`,
  );
  return {
    environment: { PATH: `${bin}:${process.env.PATH}` },
    // Waits for exactly `count` lines and returns the newest as a path. It has to be a file URL,
    // or `fileURLToPath` throws.
    async opened(count: number): Promise<string> {
      const addresses = () => readFileSync(list, 'utf8').split('\n').filter(Boolean);
      await expect.poll(() => addresses().length, patiently).toBe(count);
      return fileURLToPath(addresses().at(-1)!);
    },
  };
}

it('edits what is found by its text, and offers that only to those who may', async () => {
  const { environment, opened } = officeDesktop();
  let read: string;
  const { page, service, user } = await openDrive({
    environment,
    async fill({ service, user }) {
      service.addFile(user.mainFolder, 'contract.odt', written('contract.odt'));
      service.addFile(user.mainFolder, 'budget.ods', written('budget.ods'));
      const lea = await service.addUser('lea');
      const team = addTeam(service, 'design', lea, [user]);
      read = team.addFolder('rules', [[user, TeamLevel.read]]);
      // The same bytes as contract.odt, so the missing offer to edit comes from the rights and not
      // from the type.
      service.addFile(read, 'rules.odt', written('contract.odt'));
    },
  });
  const dialog = page.getByRole('dialog');
  const find = async (keyword: string) => {
    const search = page.getByPlaceholder('搜索全部');
    await search.fill(keyword);
    await search.press('Enter');
  };
  await goTo(page, '文档');
  await find('脚注逾期利息');
  await itemNamed(page, 'contract.odt').getByTitle('contract.odt').click();
  await dialog.getByText('此文件类型无法预览，可以直接编辑').waitFor();
  await dialog.getByRole('button', { name: '编辑' }).click();
  // Overwriting the opened copy does what saving in an office program would do.
  writeFileSync(await opened(1), 'new');
  await expect
    .poll(() => cloudTree(service, user.mainFolder), patiently)
    .toMatchObject({
      'contract.odt': createHash('sha1').update('new').digest('hex'),
    });

  await find('1,280,000');
  await itemNamed(page, 'budget.ods').getByTitle('budget.ods').click();
  await dialog.getByText('推荐下载后打开').waitFor();
  // `count` doesn't wait, so the message above has to be there first.
  expect(await dialog.getByRole('button', { name: '编辑' }).count()).toBe(0);
  await page.keyboard.press('Escape');
  await chooseFromMenu(page, 'budget.ods', '编辑');
  expect(await opened(2)).toMatch(/budget\.ods$/);

  await switchTo(page, 'design');
  await itemNamed(page, 'rules').getByTitle('rules').click();
  await itemNamed(page, 'rules.odt').getByTitle('rules.odt').click();
  await dialog.getByText('推荐下载后打开').waitFor();
  await page.keyboard.press('Escape');
  await itemNamed(page, 'rules.odt').click({ button: 'right' });
  await page.getByRole('menuitem', { name: '下载' }).waitFor();
  expect(await page.getByRole('menuitem', { name: '编辑' }).count()).toBe(0);
});
