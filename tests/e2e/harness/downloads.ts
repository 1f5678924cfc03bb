/*
 * Fills a drive through the service before a test looks at it, and works the download dialog and
 * the transfer list in the window. `downloadItem` builds on `askForDownload`, which stops short of
 * the last click for tests that need the open dialog.
 */
import type { Page } from 'playwright-core';
import { itemNamed } from './listedItems';
import type { TestDesktop } from './testDesktop';

/** Puts files into the drive by their paths; a path that ends in "/" is an empty folder. */
export async function fillDrive(
  { user, service }: TestDesktop,
  contents: Record<string, string | Buffer>,
): Promise<void> {
  // Folder keys by path. The empty path is there from the start and ends the recursion of `keyOf`,
  // which creates missing parents first.
  const keys = new Map([['', user.mainFolder]]);
  const keyOf = async (steps: string[]): Promise<string> => {
    const path = steps.join('/');
    if (!keys.has(path)) {
      const folder = { pdir_key: await keyOf(steps.slice(0, -1)), dir_name: steps.at(-1) };
      keys.set(path, (await user.command('DiskDirCreate', folder)).dir_key!);
    }
    return keys.get(path)!;
  };
  // One at a time, since parallel calls could create the same folder twice.
  for (const [path, content] of Object.entries(contents)) {
    const steps = path.split('/');
    const [folder, name] = [await keyOf(steps.slice(0, -1)), steps.at(-1)];
    // "music/" splits into "music" and an empty name, so only the folder is made.
    if (name) service.addFile(folder, name, Buffer.from(content));
  }
}

/** Chooses "下载" in an item's menu, and answers the button that accepts the offered folder. */
export async function askForDownload(page: Page, name: string) {
  await itemNamed(page, name).click({ button: 'right' });
  await page.getByRole('menuitem', { name: /^下载/ }).click();
  const accept = page.getByRole('dialog').getByRole('button', { name: '下载', exact: true });
  await accept.waitFor();
  return accept;
}

export async function downloadItem(page: Page, name: string): Promise<void> {
  await (await askForDownload(page, name)).click();
}

export async function openTransferList(page: Page): Promise<void> {
  await page.getByRole('navigation').getByText('任务列表').click();
}

export function taskRow(page: Page, name: string) {
  // `hasText` matches parts of a text, so "a.txt" would also find the row of "data.txt".
  return page.getByRole('listitem').filter({ hasText: name });
}
