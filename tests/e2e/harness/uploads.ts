import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import type { TestService } from '@service/testing';
import type { OpenDrive } from './forTest';
import type { TestDesktop } from './testDesktop';

/** Every item below a folder by its path: a file's SHA-1, or "folder". */
export type TreeDigests = Record<string, string>;

/** Writes the files; a path that ends in "/" is an empty folder. */
export function writeTree(root: string, contents: Record<string, string | Buffer>): void {
  for (const [path, content] of Object.entries(contents)) {
    const isFolder = path.endsWith('/');
    mkdirSync(isFolder ? join(root, path) : dirname(join(root, path)), { recursive: true });
    if (!isFolder) writeFileSync(join(root, path), content);
  }
}

export function localTree(folder: string, above = '', tree: TreeDigests = {}): TreeDigests {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    tree[above + entry.name] = entry.isFile()
      ? createHash('sha1').update(readFileSync(path)).digest('hex')
      : 'folder';
    if (entry.isDirectory()) localTree(path, `${above}${entry.name}/`, tree);
  }
  return tree;
}

/** The service checks a content against its digest before it makes a file of it. */
export function cloudTree(service: TestService, folderKey: string): TreeDigests {
  const { database } = service.store;
  const rows = database
    .prepare(
      `WITH RECURSIVE below (id, path) AS (
         SELECT id, '' FROM folders WHERE key = ?
         UNION ALL SELECT folders.id, path || name || '/' FROM folders JOIN below ON parent = below.id)
       SELECT rtrim(path, '/'), 'folder' FROM below WHERE path != ''
       UNION ALL SELECT path || name, sha FROM files JOIN below ON folder = below.id`,
    )
    .raw()
    .all(folderKey) as [string, string][];
  return Object.fromEntries(rows);
}

/** What lies in the user's own drive. */
export function inCloud({ service, user }: TestDesktop): TreeDigests {
  return cloudTree(service, user.mainFolder);
}

/** Drags local files and folders onto the shown view or another element, as a file manager does. */
export async function dropPaths(
  page: Page,
  files: string[],
  target: Locator = page.locator('.item-view-body:visible'),
): Promise<void> {
  await target.waitFor();
  const box = (await target.boundingBox())!;
  const place = { x: box.x + box.width / 3, y: box.y + box.height - 10 };
  const data = { items: [], files, dragOperationsMask: 1 };
  const session = await page.context().newCDPSession(page);
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, ...place, data });
  }
  await session.detach();
}

/** Uploads by the button "上传" and the dialog of that kind. `meanwhile` happens while the dialog is open. */
export async function chooseFiles(
  { page, client }: Pick<OpenDrive, 'page' | 'client'>,
  kind: '文件' | '文件夹',
  names: string[],
  meanwhile?: () => Promise<void>,
): Promise<void> {
  await page.getByRole('button', { name: '上传', exact: true }).first().click();
  await page.getByRole('menuitem', { name: kind, exact: true }).click();
  await pickFiles(client, names, meanwhile);
}

/** In the client's own dialog, which begins in the user's home folder. */
export async function pickFiles(
  client: Pick<OpenDrive['client'], 'window'>,
  names: string[],
  meanwhile?: () => Promise<void>,
): Promise<void> {
  const picker = await client.window('.shell');
  await meanwhile?.();
  for (const name of names) {
    await picker.getByText(name, { exact: true }).click({ modifiers: ['Control'] });
  }
  await Promise.all([
    picker.waitForEvent('close'),
    picker.evaluate('choose.click()').catch(String),
  ]);
}
