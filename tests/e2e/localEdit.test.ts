import { createHash, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync, renameSync, rmSync, unlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { Faults } from '@service/faults';
import { addGroup } from '@service/groups/testing';
import { createSafebox } from '@service/safebox/testing';
import {
  chooseFromMenu,
  cloudTree,
  crash,
  fillDrive,
  itemNamed,
  openDrive,
  openTransferList,
  taskRow,
  type OpenDrive,
  type TestDesktop,
} from './harness';
import { enterPassword, goTo } from './harness/safebox';

const patiently = { timeout: 60_000, interval: 100 };
const digestOf = (content: string | Buffer) => createHash('sha1').update(content).digest('hex');
const open = (page: Page, name: string) => itemNamed(page, name).getByTitle(name).click();

/** The system's opener, which only notes what it is to open. */
function programs(folder: string) {
  const [bin, list] = [join(folder, 'bin'), join(folder, 'opened')];
  mkdirSync(bin, { recursive: true });
  writeFileSync(list, '');
  writeFileSync(join(bin, 'xdg-open'), `#!/bin/sh\necho "$1" >> "${list}"\n`, { mode: 0o755 });
  const opened = () =>
    readFileSync(list, 'utf8')
      .split('\n')
      .filter(Boolean)
      .map((address) => decodeURIComponent(new URL(address).pathname));
  return {
    environment: { PATH: `${bin}:${process.env.PATH}` },
    opened,
    async next(count: number): Promise<string> {
      await expect.poll(() => opened().length, patiently).toBe(count);
      return opened().at(-1)!;
    },
  };
}

/** How editors save. */
const saves = {
  'into the file': writeFileSync,
  'into a new file that takes its place'(path: string, content: string) {
    writeFileSync(`${path}.new`, content);
    renameSync(`${path}.new`, path);
  },
  'after putting the old one aside, beside a lock'(path: string, content: string) {
    const lock = join(dirname(path), '.~lock.letter#');
    writeFileSync(lock, 'mira');
    renameSync(path, `${path}~`);
    writeFileSync(path, content);
    unlinkSync(`${path}~`);
    unlinkSync(lock);
  },
  'again and again'(path: string, content: string) {
    for (const draft of ['a', 'ab', content]) writeFileSync(path, draft);
  },
};

interface Place {
  key: string;
  /** Opens the document for editing. */
  edit(drive: OpenDrive): Promise<void>;
}

/** A place with a document "letter: 1.txt" in it. */
const places: Record<string, (desktop: TestDesktop) => Place | Promise<Place>> = {
  drive: ({ user }) => ({ key: user.mainFolder, edit: ({ page }) => open(page, NAME) }),
  async safebox({ user }) {
    const { top } = await createSafebox(user, 'open1');
    return {
      key: top,
      async edit({ page }) {
        await goTo(page, '保险箱');
        await enterPassword(page, 'open1');
        await chooseFromMenu(page, NAME, '编辑');
      },
    };
  },
  async group({ service, user }) {
    const { key } = await addGroup(service, 'trip', user);
    return {
      key,
      async edit({ page }) {
        await goTo(page, '共享组');
        await page.getByText('trip').click();
        await chooseFromMenu(page, NAME, '编辑');
      },
    };
  },
};

const NAME = 'letter: 1.txt';

it.each(Object.keys(places))('sends every save of an editor back to the %s', async (kind) => {
  const faults = new Faults();
  let place: Place | undefined;
  let editor: ReturnType<typeof programs> | undefined;
  const environment = {};
  const drive = await openDrive({
    intercept: faults.intercept,
    environment,
    async fill(desktop) {
      editor = programs(desktop.dataFolder);
      Object.assign(environment, editor.environment);
      place = await places[kind]!(desktop);
      desktop.service.addFile(place.key, NAME, Buffer.from('Dear Tom'));
    },
  });
  const inCloud = () => cloudTree(drive.service, place!.key);
  await place!.edit(drive);
  const path = await editor!.next(1);
  expect(readFileSync(path, 'utf8')).toBe('Dear Tom');

  for (const [way, save] of Object.entries(saves)) {
    save(path, `saved ${way}`);
    await expect.poll(inCloud, patiently).toEqual({ [NAME]: digestOf(`saved ${way}`) });
  }
}, 120_000);
