import { createHash, randomBytes } from 'node:crypto';
import {
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { commandNumbers, type DiskFileUploadMsgReq } from '@protocol';
import { Faults } from '@service/faults';
import { addGroup } from '@service/groups/testing';
import { createSafebox } from '@service/safebox/testing';
import type { ServiceOptions } from '@service/service';
import { addTeam } from '@service/teams/testing';
import {
  button,
  chooseFromMenu,
  cloudTree,
  crash,
  goTo,
  itemNamed,
  openDrive,
  openTransferList,
  switchTo,
  taskRow,
  type OpenDrive,
  type TestDesktop,
} from './harness';
import { enterPassword } from './harness/safebox';

const NAME = 'letter: 1.txt';
/**
 * Passed both to `expect.poll`, which would otherwise give up after a second, and to the `waitFor`
 * of a locator, which takes just the timeout from it.
 */
const patiently = { timeout: 60_000, interval: 100 };
/**
 * Cloud trees are compared by these digests, so a difference in a file's content shows without the
 * content itself.
 */
const digestOf = (content: string | Buffer) => createHash('sha1').update(content).digest('hex');
/**
 * Presses the name itself, since a press elsewhere on the row would only select it.
 */
const open = (page: Page, name: string) => itemNamed(page, name).getByTitle(name).click();

/** A client whose system only notes which files it is to open, and fails while `refuses` says so. */
async function openWithLetter(
  choose: (desktop: TestDesktop) => Place | Promise<Place>,
  intercept?: ServiceOptions['intercept'],
) {
  const bin = mkdtempSync(join(tmpdir(), 'programs-'));
  onTestFinished(() => rmSync(bin, { recursive: true }));
  // Two files serve as the link to the script: it appends to the first, and the mere existence of
  // the second makes it fail.
  const [list, refusal] = [join(bin, 'opened'), join(bin, 'refuses')];
  writeFileSync(list, '');
  // The address is noted before the outcome is decided, so refused openings count in `opened` as
  // well. The exit status of `test` is that of the script: 0 as long as the refusal file is
  // absent, 1 afterwards.
  const opener = `#!/bin/sh\necho "$1" >> "${list}"\ntest ! -e "${refusal}"\n`;
  writeFileSync(join(bin, 'xdg-open'), opener, { mode: 0o755 });
  const notices = join(bin, 'notices');
  // Takes the place of the program by which notices reach the desktop and writes down its
  // arguments. The file does not exist before the first notice.
  writeFileSync(join(bin, 'gdbus'), `#!/bin/sh\necho "$@" >> "${notices}"\n`, { mode: 0o755 });
  let place: Place;
  const drive = await openDrive({
    intercept,
    environment: { PATH: `${bin}:${process.env.PATH}` },
    // The place has to exist before the letter can be put in it. `openDrive` runs this before it
    // resolves, hence the `place!` further down.
    async fill(desktop) {
      place = await choose(desktop);
      desktop.service.addFile(place.key, NAME, Buffer.from('Dear Tom'));
    },
  });
  return {
    drive,
    place: place!,
    inCloud: () => cloudTree(drive.service, place.key),
    refuse: () => writeFileSync(refusal, ''),
    /** What the desktop has shown. */
    notices: () => (existsSync(notices) ? readFileSync(notices, 'utf8') : ''),
    /** The path of the file that was opened as the latest of so many. */
    async opened(count: number): Promise<string> {
      // The script writes one file address a line, and the filter drops the empty piece behind the
      // last line break.
      const addresses = () => readFileSync(list, 'utf8').split('\n').filter(Boolean);
      // `count` is the total since the test began. The list outlives the client, so openings
      // before a restart or a crash are included.
      await expect.poll(() => addresses().length, patiently).toBe(count);
      return fileURLToPath(addresses().at(-1)!);
    },
  };
}

/** How editors save. */
const saves = {
  'into the file': writeFileSync,
  'into a new file that takes its place'(path: string, content: string) {
    writeFileSync(`${path}.new`, content);
    // The path now leads to another file than the one that was opened, so watching the old file
    // alone would miss this save and all later ones.
    renameSync(`${path}.new`, path);
  },
  'after putting the old one aside, beside a lock'(path: string, content: string) {
    const lock = join(dirname(path), '.~lock.letter#');
    writeFileSync(lock, 'mira');
    // For a moment there is no file at the path. That must not be taken for a deletion, nor the
    // file put aside for a new document.
    renameSync(path, `${path}~`);
    writeFileSync(path, content);
    unlinkSync(`${path}~`);
    unlinkSync(lock);
  },
  'again and again'(path: string, content: string) {
    // Three saves with no pause between them. Uploads may skip the drafts, but the cloud must end
    // with `content`.
    for (const draft of ['a', 'ab', content]) writeFileSync(path, draft);
  },
};

interface Place {
  /**
   * Names the folder that holds the document, which is also the one `inCloud` lists.
   */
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
      // The safebox was made at the service, so the page still has to be given the password before
      // it shows the content.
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
  team: ({ service, user }) => ({
    key: addTeam(service, 'design', user).addFolder('plans'),
    // The team has its own space, so the page must switch to it before the folder "plans" can be
    // found.
    async edit({ page }) {
      await switchTo(page, 'design');
      await open(page, 'plans');
      await chooseFromMenu(page, NAME, '编辑');
    },
  }),
};

it.each(Object.keys(places))('sends every save of an editor back to the %s', async (kind) => {
  const { drive, place, opened, inCloud } = await openWithLetter(places[kind]!);
  await place.edit(drive);
  const path = await opened(1);
  expect(readFileSync(path, 'utf8')).toBe('Dear Tom');
  const { files, folders } = drive.service.store;
  const { modified } = files.inFolder(folders.byKey(place.key)!.id, NAME)!;
  // The local copy carries the time of the cloud's version and not that of the download.
  expect(statSync(path).mtime.getTime()).toBe(modified);

  // All ways are tried on the same path one after another, so each must leave the client still
  // following it. The text names the way, which gives every round a digest of its own, and the
  // exact comparison rules out locks and leftovers in the cloud.
  for (const [way, save] of Object.entries(saves)) {
    save(path, `saved ${way}`);
    await expect.poll(inCloud, patiently).toEqual({ [NAME]: digestOf(`saved ${way}`) });
  }
  writeFileSync(join(dirname(path), 'plan.txt'), 'saved under another name');
  await expect
    .poll(inCloud, patiently)
    .toMatchObject({ 'plan.txt': digestOf('saved under another name') });
});

/** As an office program does: a lock beside the document, and a new file that takes its place. */
function saveAsOffice(path: string, content: string): void {
  const [folder, name] = [dirname(path), basename(path)];
  // The lock is left lying, as while the program stays open, and must be kept out of the cloud for
  // the rest of the test.
  writeFileSync(join(folder, `.~lock.${name}#`), 'mira');
  const half = join(folder, 'lu123.tmp');
  writeFileSync(half, content);
  renameSync(half, path);
}

it('has every passage in the cloud, and nothing else, when a program goes on under other names', async () => {
  const { drive, place, opened, inCloud, notices } = await openWithLetter(places.drive!);
  await place.edit(drive);
  const path = await opened(1);
  const beside = (name: string) => join(dirname(path), name);
  saveAsOffice(path, 'one');
  // A backup, a half-written file and a swap file: none of them may appear in the cloud, which the
  // exact comparison below checks.
  writeFileSync(`${path}~`, 'Dear Tom');
  writeFileSync(beside('lu124.tmp'), 'half a docu');
  writeFileSync(beside('.letter.txt.swp'), 'typed');
  await expect.poll(inCloud, patiently).toEqual({ [NAME]: digestOf('one') });
  // Its program is in front.
  await drive.page.evaluate(() => window.dispatchEvent(new Event('blur')));
  // The name is taken.
  drive.service.addFile(place.key, 'letter.odt', Buffer.from('another'));
  // The name is free on this machine but taken in the cloud, so the upload must step aside to
  // "letter(1).odt" and leave the other file alone.
  saveAsOffice(beside('letter.odt'), 'one, two');
  const told = '另存的letter(1).odt已上传，位于“Zyvo”';
  await drive.page.getByText(told).waitFor(patiently);
  // With the window out of focus, the same words must reach the desktop too, not just the page.
  await expect.poll(notices, patiently).toContain(told);
  const before = { [NAME]: digestOf('one'), 'letter.odt': digestOf('another') };
  expect(inCloud()).toEqual({ ...before, 'letter(1).odt': digestOf('one, two') });

  // Both saves come right before the crash, so the next client has to find and send them by
  // itself.
  saveAsOffice(beside('letter.odt'), 'one, two, three');
  saveAsOffice(beside('letter.pdf'), 'printed');
  const { page } = await crash(drive);
  const expected = { ...before, 'letter.pdf': digestOf('printed') };
  const isSaved = (content: string) =>
    expect.poll(inCloud, patiently).toEqual({ ...expected, 'letter(1).odt': digestOf(content) });
  // The local "letter.odt" must still be tied to the cloud's "letter(1).odt" after the crash.
  // Without that memory, the save would land in yet another copy.
  await isSaved('one, two, three');
  saveAsOffice(beside('letter.odt'), 'one, two, three, four');
  await isSaved('one, two, three, four');
  await page.getByRole('button', { name: '查看' }).click();
  const chosen = page.getByRole('option', { selected: true });
  await itemNamed(page, 'letter.pdf').and(chosen).waitFor();
});

it('ends with the last save, during an upload, after a quit and when the client is killed', async () => {
  const faults = new Faults();
  const { drive, opened, inCloud } = await openWithLetter(places.drive!, faults.intercept);
  const endsWith = (content: Buffer) =>
    expect.poll(inCloud, patiently).toEqual({ [NAME]: digestOf(content) });
  await goTo(drive.page, '文档');
  await open(drive.page, NAME);
  const path = await opened(1);
  // Random bytes give each draft its own digest, and three million of them keep an upload busy
  // long enough to act during it.
  const drafts = Array.from({ length: 5 }, () => randomBytes(3_000_000));

  faults.plan('/upload', { kind: 'delay', milliseconds: 4000 }, 4);
  writeFileSync(path, drafts[0]!);
  await drive.page.getByText(`正在上传${NAME}`).waitFor(patiently);
  // Comes while the first draft is still on its way, and must win although that upload began
  // earlier.
  writeFileSync(path, drafts[1]!);
  await endsWith(drafts[1]!);
  // Beside the document's folder lies one with the snapshots that uploads are made from. It must
  // be empty once nothing is left to send.
  const snapshots = join(dirname(path), '../backup');
  await expect.poll(() => readdirSync(snapshots)).toEqual([]);

  // Given up, the first one is carried out late all the same, and must not stay beside the second.
  const letGo = faults.hold('DiskFileUpload', 1);
  writeFileSync(path, 'first');
  await expect.poll(() => readdirSync(snapshots), patiently).toHaveLength(1);
  const [first] = readdirSync(snapshots);
  writeFileSync(path, 'second');
  // Exactly one snapshot may be left, and its name must not contain the former one's: the first
  // has been given up in favour of the second.
  const onlySecond = [expect.not.stringContaining(first!)];
  await expect.poll(() => readdirSync(snapshots), patiently).toEqual(onlySecond);
  letGo();
  await endsWith(Buffer.from('second'));

  writeFileSync(path, drafts[2]!);
  // Follows the save at once, so the draft has to survive a quit that may come before its upload.
  const restarted = await drive.restart();
  await endsWith(drafts[2]!);

  await goTo(restarted.page, '最近');
  await restarted.page.getByTitle(NAME).first().dblclick();
  const again = await opened(2);
  writeFileSync(again, drafts[3]!);
  // Here the client gets no chance to finish anything; the draft has to be found again at the next
  // start.
  const last = await crash(restarted);
  await endsWith(drafts[3]!);
  await expect.poll(() => readdirSync(snapshots), patiently).toEqual([]);

  // Both a program here and another machine save while the client is closed.
  await last.client.stop();
  writeFileSync(again, 'saved here');
  await drive.user.command('DiskFileUpload', {
    pdir_key: drive.user.mainFolder,
    filename: NAME,
    file_exist_option: 3,
    file_size: 11,
    file_sha: digestOf('saved there'),
    file_data: Buffer.from('saved there').toString('base64'),
  });
  // Neither text may be lost: the version that reached the cloud first keeps the name, and the
  // local one goes beside it with "(1)" ahead of the ending.
  await last.restart();
  await expect.poll(inCloud, patiently).toEqual({
    [NAME]: digestOf('saved there'),
    'letter: 1(1).txt': digestOf('saved here'),
  });
});

/** Another machine of the account puts its version in the place of the cloud's. */
function saveElsewhere({ user }: OpenDrive, content: string, more?: DiskFileUploadMsgReq) {
  return user.command('DiskFileUpload', {
    pdir_key: user.mainFolder,
    filename: NAME,
    file_exist_option: 3,
    file_size: content.length,
    file_sha: digestOf(content),
    file_data: Buffer.from(content).toString('base64'),
    ...more,
  });
}

it('loses no text of two who edit one document, in turn or at once, and says so', async () => {
  const faults = new Faults();
  const { drive, place, opened, inCloud } = await openWithLetter(places.drive!, faults.intercept);
  const { page } = drive;
  const tells = (name: string) =>
    page.getByText(`${NAME}在云端已有变动，你的版本另存为${name}`).waitFor(patiently);
  await place.edit(drive);
  const path = await opened(1);
  await saveElsewhere(drive, 'first there');
  writeFileSync(path, 'second here');
  await tells('letter: 1(1).txt');
  // Later saves go on into the copy made for the first conflict. A new copy for each save would
  // fill the folder.
  writeFileSync(path, 'third here');
  const inTurn = { [NAME]: digestOf('first there'), 'letter: 1(1).txt': digestOf('third here') };
  await expect.poll(inCloud, patiently).toEqual(inTurn);

  await page.getByRole('status').getByRole('button', { name: '关闭' }).click();
  await open(page, NAME);
  const again = await opened(2);
  // Opening by the cloud's name must bring the cloud's text, not the local copy that has gone its
  // own way.
  expect(readFileSync(again, 'utf8')).toBe('first there');
  const large = randomBytes(3_000_000);
  // The other version arrives while this upload is held, so at the time of the save there was no
  // conflict to be seen yet.
  const letGo = faults.hold('/upload');
  writeFileSync(again, large);
  await page.getByText(`正在上传${NAME}`).last().waitFor(patiently);
  await saveElsewhere(drive, 'at once there');
  letGo();
  // "(1)" is taken by the conflict before, hence "(2)".
  await tells('letter: 1(2).txt');
  expect(inCloud()).toEqual({
    ...inTurn,
    [NAME]: digestOf('at once there'),
    'letter: 1(2).txt': digestOf(large),
  });
});

it('tells who saved first, at the next save, where the version of the other lies', async () => {
  const { drive, place, opened, inCloud } = await openWithLetter(places.drive!);
  const { page, user } = drive;
  await place.edit(drive);
  const path = await opened(1);
  writeFileSync(path, 'first here');
  await expect.poll(inCloud, patiently).toEqual({ [NAME]: digestOf('first here') });
  const { dir_list: [listing] = [] } = await user.command('DiskDirBatchList', {
    dir_list: [{ dir_key: user.mainFolder }],
  });
  const [{ file_id }] = listing.file_list!;
  // The other machine says that it started from "Dear Tom", but the cloud already has "first
  // here". Its version is therefore put beside the document instead of over it.
  await saveElsewhere(drive, 'second there', {
    replaced_file: { file_id, file_sha: [digestOf('Dear Tom')], anywhere: true },
  });
  // The next save is the occasion to tell. It still goes into the document itself, since this
  // machine was the first to save.
  writeFileSync(path, 'third here');
  await page
    .getByText(`${NAME}在别处也有人修改，对方的版本另存为letter: 1(1).txt`)
    .waitFor(patiently);
  await expect.poll(inCloud, patiently).toEqual({
    [NAME]: digestOf('third here'),
    'letter: 1(1).txt': digestOf('second there'),
  });
});

it('follows a document that is renamed and moved, also when its program outlives the client', async () => {
  const { drive, place, opened, inCloud } = await openWithLetter(places.drive!);
  const { user } = drive;
  await place.edit(drive);
  const path = await opened(1);
  const { dir_list: [listing] = [] } = await user.command('DiskDirBatchList', {
    dir_list: [{ dir_key: user.mainFolder }],
  });
  // The id stays the same through the rename and the move, while folder and name both change.
  const file_id = listing.file_list![0]!.file_id;
  const work = { pdir_key: user.mainFolder, dir_name: 'Work' };
  const { dir_key: dst_pdir_key } = await user.command('DiskDirCreate', work);
  await user.command('DiskFileRename', { file_id, filename: 'brief.txt' });
  await user.command('DiskDirFileBatchMove', { file_list: [{ file_id }], dst_pdir_key });
  // Lists the whole tree, so a second file under the old name at the top would be noticed.
  const isSaved = (content: string) =>
    expect
      .poll(inCloud, patiently)
      .toEqual({ Work: 'folder', 'Work/brief.txt': digestOf(content) });
  writeFileSync(path, 'saved after the move');
  await isSaved('saved after the move');
  await openTransferList(drive.page);
  // The transfer list must name the new folder, and its button must lead there.
  await button(drive.page, 'Zyvo/Work').click();
  await itemNamed(drive.page, 'brief.txt').waitFor();
  const { page } = await drive.restart();
  await itemNamed(page, 'Work').waitFor();
  // The program still writes to the path it was given before the move and the restart, so the
  // client has to know from then which document this is.
  writeFileSync(path, 'saved after a restart');
  await isSaved('saved after a restart');
});

it('keeps the saves of a document that goes into the safebox out of sight, and follows it out again', async () => {
  const { drive, place, opened, inCloud } = await openWithLetter(places.drive!);
  const { page, service, user } = drive;
  const { top } = await createSafebox(user, 'open1');
  await place.edit(drive);
  const path = await opened(1);
  const { files, folders } = service.store;
  const letter = files.inFolder(folders.byKey(place.key)!.id, NAME)!;
  // The safebox is still locked in the page at this point, as no password has been entered there.
  await user.command('SafeBoxMoveIn', { file_list: [{ file_id: letter.key }] });
  writeFileSync(path, 'saved behind the lock');
  await openTransferList(page);
  const tasks = page.getByRole('list', { name: '任务列表' });
  await tasks.getByText('保险箱', { exact: true }).waitFor(patiently);
  // The task may say that it belongs to the safebox, but while that is locked the document's name
  // must not be shown.
  await tasks.getByText(NAME).waitFor({ state: 'hidden' });

  await goTo(page, '保险箱');
  await enterPassword(page, 'open1');
  const isSaved = (content: string) =>
    expect.poll(() => cloudTree(service, top), patiently).toEqual({ [NAME]: digestOf(content) });
  await isSaved('saved behind the lock');
  writeFileSync(path, 'saved in the open safebox');
  await isSaved('saved in the open safebox');
  // Nothing may be left or created anew in the folder where the document was before.
  expect(inCloud()).toEqual({});

  // Moves the document out directly in the store, so the client has to find out for itself at the
  // next save.
  files.move(files.byKey(letter.key)!, folders.byKey(place.key)!, NAME);
  writeFileSync(path, 'saved outside again');
  await expect.poll(inCloud, patiently).toEqual({ [NAME]: digestOf('saved outside again') });
  await openTransferList(page);
  await taskRow(page, NAME).getByText('Zyvo').waitFor();
});

it.each<[string, (desktop: TestDesktop) => Place | Promise<Place>, (drive: OpenDrive) => unknown]>([
  [
    'a folder that another machine has deleted',
    async ({ user }) => {
      const folder = { pdir_key: user.mainFolder, dir_name: 'Work' };
      const { dir_key = '' } = await user.command('DiskDirCreate', folder);
      // The letter lies in "Work", so the folder is opened first. It is also what the other
      // machine deletes later.
      return { key: dir_key, edit: ({ page }) => open(page, 'Work').then(() => open(page, NAME)) };
    },
    async ({ user }) => {
      // The folders of the listing go unchanged into the request that deletes them. The defaults
      // turn an absent list into an empty one.
      const { dir_list: [{ dir_list = [] }] = [{}] } = await user.command('DiskDirBatchList', {
        dir_list: [{ dir_key: user.mainFolder }],
      });
      await user.command('DiskDirFileBatchDelete', { dir_list });
    },
  ],
  [
    'a team that has parted with the user',
    places.team!,
    ({ user, service: { store } }) => {
      // The team's space is looked up from the user's membership, which is then removed; the space
      // itself stays.
      const { uin } = user.tickets;
      const [{ space }] = store.teams.ofMember(uin);
      store.teams.remove(store.teams.member(space, uin)!);
    },
  ],
])('brings saves for %s to the top of the drive, and says so', async (_what, choose, lose) => {
  const { drive, place, opened } = await openWithLetter(choose);
  const { page, service, user } = drive;
  await place.edit(drive);
  const path = await opened(1);
  await lose(drive);
  const inDrive = () => cloudTree(service, user.mainFolder);
  // A new name is saved first, then the opened letter, so both must find their way to the top of
  // the drive.
  writeFileSync(join(dirname(path), 'plan.txt'), 'under another name');
  const plan = { 'plan.txt': digestOf('under another name') };
  await expect.poll(inDrive, patiently).toEqual(plan);
  const told = 'plan.txt不能存入原来的文件夹，你的版本已另存，位于“Zyvo”';
  await page.getByText(told).waitFor(patiently);
  // The second text must replace the first in the same file. A further copy would break the exact
  // comparison.
  for (const text of ['written afterwards', 'and once more']) {
    writeFileSync(path, text);
    await expect.poll(inDrive, patiently).toEqual({ ...plan, [NAME]: digestOf(text) });
  }
  await page.getByText('2个文档不能存入原来的文件夹，你的版本已另存').waitFor(patiently);
});

it('offers the saves whose upload was cancelled when the document is opened again', async () => {
  const faults = new Faults();
  const { drive, place, opened, inCloud } = await openWithLetter(places.drive!, faults.intercept);
  const { page } = drive;
  await place.edit(drive);
  const former = await opened(1);
  // Another version in the cloud makes the next opening yield a second local copy, while `former`
  // stays behind with nothing unsent in it.
  await saveElsewhere(drive, 'Dear Ann');
  await open(page, NAME);
  const path = await opened(2);
  const letGo = faults.hold('/upload');
  const draft = randomBytes(3_000_000);
  writeFileSync(path, draft);
  await page.getByText(`正在上传${NAME}`).waitFor(patiently);
  await openTransferList(page);
  await page.getByText('取消全部').click();
  await button(page.getByRole('dialog'), '确定').click();
  await page.getByText(`${NAME}的修改保留在本机`).waitFor();
  letGo();
  // The held upload was cancelled, so letting it go must not bring the draft to the cloud.
  expect(inCloud()).toEqual({ [NAME]: digestOf('Dear Ann') });
  // A program has saved it there. That is too much for the folder, so the quit trims it.
  const film = join(dirname(path), '../film');
  writeFileSync(film, '');
  // Stretches the empty file to 1.5 GiB without writing that much data.
  truncateSync(film, 1.5 * 2 ** 30);
  const next = await drive.restart();
  // What exists just here must outlast the trimming: the cancelled draft and the film. `former`
  // can go, as its content has been in the cloud.
  expect([path, film, former].map((file) => existsSync(file))).toEqual([true, true, false]);
  await goTo(next.page, '文档');
  await open(next.page, NAME);
  await next.page.getByRole('dialog').getByRole('button', { name: '继续编辑' }).click();
  // Going on with the edit opens the very file that holds the draft, and the draft is now uploaded
  // after all.
  expect(await opened(3)).toBe(path);
  await expect.poll(inCloud, patiently).toEqual({ [NAME]: digestOf(draft) });
});

it('opens a document without a question whose cancelled save has arrived after all', async () => {
  const faults = new Faults();
  const announcement = `/command/${commandNumbers.DiskFileUpload}`;
  let isAnnounced = false;
  const { drive, place, opened, inCloud } = await openWithLetter(
    places.drive!,
    (request, response) => {
      // Once true it stays true. Every request is still passed on to the faults, which decide what
      // becomes of it.
      isAnnounced ||= request.url === announcement;
      return faults.intercept(request, response);
    },
  );
  const { page } = drive;
  await place.edit(drive);
  const path = await opened(1);
  const letGo = faults.hold('DiskFileUpload');
  writeFileSync(path, 'on its way');
  await page.getByText(`正在上传${NAME}`).waitFor(patiently);
  await openTransferList(page);
  // The request must have reached the service before the cancel. Cancelled earlier, it would never
  // have been sent and could not arrive late.
  await expect.poll(() => isAnnounced, patiently).toBe(true);
  await page.getByText('取消全部').click();
  await button(page.getByRole('dialog'), '确定').click();
  await page.getByText(`${NAME}的修改保留在本机`).waitFor();
  letGo();
  await expect.poll(inCloud, patiently).toEqual({ [NAME]: digestOf('on its way') });
  await goTo(page, '全部');
  await open(page, NAME);
  // The same path comes back, and the opener was reached without any answer to a dialog: the cloud
  // already has this text, so there is nothing to ask.
  expect(await opened(2)).toBe(path);
});

it('tells of a save that is refused and of a program that is missing, and goes on', async () => {
  const faults = new Faults();
  const { drive, place, opened, inCloud, refuse } = await openWithLetter(
    places.drive!,
    faults.intercept,
  );
  await open(drive.page, NAME);
  const path = await opened(1);
  refuse();
  await open(drive.page, NAME);
  // The failed opening is counted too, and it was given the same local copy as the first.
  expect(await opened(2)).toBe(path);
  await drive.page.getByText(`${NAME}打开失败`).waitFor();

  faults.plan('DiskFileUpload', { kind: 'refuse', code: 1019 });
  writeFileSync(path, 'refused once');
  await drive.page.getByText(`${NAME}上传失败`).waitFor(patiently);
  // No further save is made, so the client must have tried again by itself after the refusal.
  await expect.poll(inCloud, patiently).toEqual({ [NAME]: digestOf('refused once') });

  await button(drive.page.getByRole('dialog'), '关闭').click();
  drive.service.addFile(place.key, 'plan.docx', Buffer.from('no previewer shows this kind'));
  await goTo(drive.page, '文档');
  await open(drive.page, 'plan.docx');
  // The opener still refuses, as nothing has removed its mark, so this kind of file fails to open
  // as well.
  await drive.page.getByText('plan.docx打开失败').waitFor(patiently);
  // `count` does not wait, so it has to come after the message. No preview may be offered for a
  // file that none can show.
  expect(await drive.page.getByRole('dialog').getByText('预览').count()).toBe(0);
});
