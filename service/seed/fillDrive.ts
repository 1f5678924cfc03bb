/*
 * Fills an account's drive with sample folders, files, a group, a team and notes, dated over the
 * past weeks. fillDrive finds or registers the account, and a Seeder then adds what is absent.
 * Both share one clock object: the seeder sets it to a past moment before it writes, and the store
 * built here takes its time from it. A file's content goes into the blob store first and is then
 * recorded in a transaction. Folders, group and team are looked for beforehand, so another run
 * doesn't add them again.
 */
import { createHash } from 'node:crypto';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { SignIn, usualLifetimes } from '../accounts/signIn';
import { Store } from '../store';
import type { Account } from '../store/accounts';
import { ActivityAction } from '../store/activity';
import type { DriveFile, MediaDetails } from '../store/files';
import type { Folder } from '../store/folders';
import { newKey } from '../store/keys';
import { wholeSight } from '../store/sight';
import { TeamLevel } from '../store/teams';
import type { OrderPlace } from '../orders';
import type { BlobStore } from '../transfer/blobStore';
import { archive, pdf, picture, slides, spreadsheet, textDocument, video } from './contents';
import { melody } from './music';
import { addSampleNotes } from './notes';

const MINUTE = 60_000;
const day = 24 * 60 * MINUTE;
const GIGABYTE = 1024 ** 3;
/**
 * Keys become the titles of slides and the lists the lines below them, so this makes three slides.
 * The account's own drive and the team's folder both get them.
 */
const launch = {
  秋季新品发布会: ['9 月 18 日 · 上海', '品牌部'],
  当天流程: ['14:00 来宾签到', '14:30 新品演示', '16:00 现场体验'],
  筹备分工: ['场地与搭建：行政部', '主视觉与海报：设计部', '媒体邀请：品牌部'],
};

export interface SeedWish {
  account?: string;
  /** For the accounts that are made. */
  password: string;
  /**
   * Goes to the account itself; the colleague gets a fixed one.
   */
  nickname: string;
}

export interface Seeded {
  name: string;
  /** The account was made, with the password and the nickname. */
  isNew: boolean;
  /** The sample folders that the drive did not have yet. */
  added: string[];
  /** The account that was made for the second member of a team, with the same password. */
  colleague?: string;
}

/**
 * Makes the account's drive look as if someone had worked with it for some weeks. Without a name
 * it is the account that was created last, or a new one, "demo".
 */
export async function fillDrive(
  { store: { database }, blobs, dataFolder }: OrderPlace,
  { account, password, nickname }: SeedWish,
): Promise<Seeded> {
  // An object rather than a number, because the closures below and the seeder must see the same
  // changing time.
  const clock = { time: Date.now() };
  // A second Store over the same database, so that turning back this clock leaves the time of the
  // given store alone.
  const store = new Store(database, () => clock.time);
  try {
    const found = findAccount(store, account);
    const name = found?.name ?? account ?? 'demo';
    const signIn = new SignIn(store, () => clock.time, usualLifetimes);
    const { uin } = found ?? (await signIn.register('kesh', name, password, nickname));
    // An account that was there before keeps the space it has.
    if (!found) store.accounts.setTotalSpace(uin, 50 * GIGABYTE);
    const seeder = new Seeder(store, blobs, dataFolder, clock, uin);
    const added = await seeder.run();
    // Membership in any team is enough to stop here, even if the team was not made by an earlier
    // run.
    if (store.teams.ofMember(uin).length > 0) return { name, isNew: !found, added };

    // At most 50 characters of the name and the 10 of the ending make 60; "mira" gives
    // "mira.colleague".
    const colleague = `${name.slice(0, 50)}.colleague`;
    // The account that was made last stays the one that is meant when none is named.
    clock.time = store.accounts.byUin(uin)!.created - MINUTE;
    // The colleague can be there already, for instance when an earlier run stopped before the team
    // was made. It then keeps its old password, which is why its name is not reported below.
    const known = store.accounts.byName('kesh', colleague);
    const member = known ?? (await signIn.register('kesh', colleague, password, '周明'));
    await seeder.team(member.uin);
    return { name, isNew: !found, added, colleague: known ? undefined : colleague };
  } finally {
    // Removes temporary files that a failed run left behind. Without force it would fail when no
    // file was written and the folder doesn't exist.
    await rm(join(dataFolder, 'seed'), { recursive: true, force: true });
  }
}

/**
 * Looks a name up under "kesh" and turns to "tolli" only when that finds nothing. Without a name
 * it takes the first row by descending creation time, or undefined when there are no accounts.
 */
function findAccount({ accounts, database }: Store, name?: string): Account | undefined {
  if (name) return accounts.byName('kesh', name) ?? accounts.byName('tolli', name);
  return database.prepare<[], Account>('SELECT * FROM accounts ORDER BY created DESC').get();
}

/**
 * Writes the samples for one account. Its methods share one clock, so they must be awaited one
 * after another; run side by side, they would give each other's records the wrong dates.
 */
class Seeder {
  /**
   * Top folder of the account's own drive. Its space tells the drive apart from other spaces, for
   * which no activity is recorded.
   */
  private readonly top: Folder;

  constructor(
    private readonly store: Store,
    private readonly blobs: BlobStore,
    private readonly dataFolder: string,
    private readonly clock: { time: number },
    private readonly uin: number,
  ) {
    const space = store.transaction(() => store.spaces.driveOf(uin));
    this.top = store.folders.byId(space.top_folder)!;
  }

  async run(): Promise<string[]> {
    // The keys must equal the names of the top folders that the methods make, since the check
    // below looks for these names.
    const samples = { 工作: () => this.work(), 家庭: () => this.home(), 音乐: () => this.music() };
    // A folder of that name counts as the sample whatever it holds, so its contents are neither
    // compared nor completed.
    const missing = Object.entries(samples).filter(
      ([name]) => !this.store.folders.inFolder(this.top.id, name),
    );
    for (const [, add] of missing) await add();
    if (this.store.groups.ofMember(this.uin).length === 0) await this.group();
    this.at(2, '16:45');
    this.store.transaction(() => addSampleNotes(this.store, this.uin));
    return missing.map(([name]) => name);
  }

  private async work(): Promise<void> {
    // All contents are made before the first folder. If ffmpeg is absent, this fails while 工作
    // doesn't exist yet, and the next run still sees the sample as missing.
    const report = await textDocument('季度总结');
    const budget = await spreadsheet('预算');
    const plan = await slides(launch);
    const film = await video();

    const work = this.folder(this.top, '工作', 20, '09:00');
    await this.file(work, '素材打包.zip', 10, '09:30', await archive({ '季度总结.docx': report }));
    // In milliseconds, matching the duration of 6 seconds that video asks of ffmpeg.
    await this.file(work, '演示录屏.mp4', 8, '11:47', film, { long_time: 6000 });
    const projects = this.folder(work, '项目资料', 6, '18:03');
    // Twelve files with the same bytes and thus the same hash, dated from 18:11 to 18:22.
    for (let number = 1; number <= 12; number += 1) {
      await this.file(projects, `会议纪要 ${number}.docx`, 6, `18:${10 + number}`, report);
    }
    await this.picture(work, '海边日落.jpg', 5, '19:05', ['#93c5fd', '#d8b4fe']);
    await this.file(work, '合同扫描件.pdf', 4, '14:20', pdf('Contract'));
    await this.picture(work, '晚霞.png', 3, '19:12', ['#fdba94', '#fb7185']);
    await this.picture(work, '森林.jpg', 2, '08:40', ['#a7f3d0', '#38a3c8']);
    await this.file(work, '发布会方案.pptx', 1, '17:31', plan);
    const trip = this.folder(work, '旅行照片 2026', 1, '21:40');
    const tripGroup = this.pictureGroup('旅行');
    for (let number = 1; number <= 24; number += 1) {
      const colours: [string, string] = [hue(number * 15), hue(number * 15 + 60)];
      // Nine pictures a day: numbers 1 to 9 fall 8 days back, 10 to 18 fall 7 days back, and 19 to
      // 24 fall 6 days back. The times run from 15:11 to 15:34.
      const [daysAgo, time] = [9 - Math.ceil(number / 9), `15:${10 + number}`];
      const picture = await this.picture(trip, `IMG_${1200 + number}.jpg`, daysAgo, time, colours);
      this.store.transaction(() => this.store.libraries.setGroup(picture, tripGroup));
    }
    this.share(trip, { folder: trip.id }, 1, '21:45');
    // Today's entries lie shortly after midnight, so that they are past at almost any hour; before
    // that, at() moves them to the present.
    await this.file(work, '预算表.xlsx', 0, '00:10', budget);
    this.folder(work, '产品设计', 0, '00:12');
    const summary = await this.file(work, '季度总结.docx', 0, '00:26', report);
    this.share(summary, { file: summary.id }, 0, '00:30');
  }

  private async home(): Promise<void> {
    const home = this.folder(this.top, '家庭', 15, '20:00');
    await this.file(home, '购物清单.txt', 12, '20:15', Buffer.from('牛奶\n面包\n苹果\n'));
    const old = await this.file(home, '旧草稿.docx', 9, '10:00', await textDocument('草稿'));
    // The draft was added nine days back. Moving the clock on makes its deletion a matter of
    // yesterday.
    this.at(1, '10:00');
    this.store.transaction(() => this.store.recycleBin.putFile(old, 30 * day));
  }

  private async music(): Promise<void> {
    const music = this.folder(this.top, '音乐', 14, '21:00');
    // Semitones above middle C, as melody takes them. A note lasts half a second, so the 14 notes
    // of the first tune make 7 seconds.
    const tunes = {
      '小星星.wav': [0, 0, 7, 7, 9, 9, 7, 5, 5, 4, 4, 2, 2, 0],
      '两只老虎.wav': [0, 2, 4, 0, 0, 2, 4, 0, 4, 5, 7, 4, 5, 7],
      '茉莉花.wav': [4, 4, 7, 9, 12, 12, 9, 7, 7, 9, 7],
    };
    for (const [name, notes] of Object.entries(tunes)) {
      await this.file(music, name, 13, '21:10', melody(notes));
    }
  }

  private async group(): Promise<void> {
    const { groups, folders } = this.store;
    this.at(3, '20:30');
    const group = this.store.transaction(() => groups.add(this.uin, '周末露营'));
    const list = Buffer.from('帐篷\n睡袋\n头灯\n');
    await this.file(folders.byId(group.top_folder)!, '装备清单.txt', 3, '20:40', list);
  }

  /** A team in which the colleague edits one folder, only looks at another, and knows nothing of the third. */
  async team(colleague: number): Promise<void> {
    const { teams, teamLevels, folders } = this.store;
    this.at(12, '10:00');
    // One transaction, so the team never stands without its colleague. fillDrive passes over
    // accounts that have a team and would not add the second member later.
    const team = this.store.transaction(() => {
      const made = teams.add(this.uin, '设计部', '13800000000');
      teams.join(made.space, colleague, this.uin);
      return made;
    });
    const top = folders.byId(team.top_folder)!;
    // Levels are set by the id of the membership, not by the account's uin.
    const member = teams.member(team.space, colleague)!.id;
    const shared = this.folder(top, '品牌设计', 12, '10:05');
    const manuals = this.folder(top, '规范与模板', 11, '09:20');
    const contracts = this.folder(top, '合同', 10, '16:30');
    this.store.transaction(() => {
      teamLevels.set(shared, { member }, TeamLevel.edit);
      teamLevels.set(manuals, { member }, TeamLevel.read);
    });
    await this.picture(shared, '主视觉.png', 5, '14:10', ['#c7d2fe', '#818cf8']);
    await this.picture(shared, '海报.jpg', 4, '11:32', ['#fde68a', '#fb923c']);
    await this.file(shared, '发布会方案.pptx', 3, '17:45', await slides(launch));
    await this.file(
      this.folder(shared, '旧稿', 9, '15:00'),
      '草稿.txt',
      9,
      '15:01',
      Buffer.from('第一版\n'),
    );
    await this.file(manuals, '品牌手册.docx', 8, '10:40', await textDocument('品牌手册'));
    await this.file(manuals, '报价模板.xlsx', 7, '13:15', await spreadsheet('报价'));
    await this.file(contracts, '年度合同.pdf', 6, '16:00', pdf('Contract'));
  }

  /**
   * Sets the clock, then adds the folder and its activity entry in one transaction, so that both
   * carry the same time and neither is stored alone. A folder outside the account's own space gets
   * no entry.
   */
  private folder(parent: Folder, name: string, daysAgo: number, time: string): Folder {
    this.at(daysAgo, time);
    return this.store.transaction(() => {
      const folder = this.store.folders.add(parent, name, this.uin);
      if (parent.space !== this.top.space) return folder;
      this.store.activity.add(this.uin, ActivityAction.made, { folder: folder.id });
      return folder;
    });
  }

  /**
   * Name and space come from the folder or file itself, while item says by its id what is shared.
   * The share and its item are stored together, so no empty share can remain.
   */
  private share(
    { name, space }: Folder | DriveFile,
    item: { folder?: number; file?: number },
    daysAgo: number,
    time: string,
  ): void {
    this.at(daysAgo, time);
    const { shares } = this.store;
    this.store.transaction(() =>
      shares.addItem(
        shares.add({ maker: this.uin, space, name, kind: 'items', auth_level: 40 }).id,
        item,
      ),
    );
  }

  private async picture(
    folder: Folder,
    name: string,
    daysAgo: number,
    time: string,
    colours: [string, string],
  ): Promise<DriveFile> {
    const [width, height] = [1600, 1200];
    const format = name.endsWith('.png') ? 'png' : 'jpeg';
    // This is the imported function, not the method of the same name, which would need "this".
    const content = await picture(format, width, height, colours);
    // Needed before file() sets the same moment again, because take_time reads the clock on the
    // next line.
    this.at(daysAgo, time);
    const details = { width, height, take_time: this.clock.time };
    return this.file(folder, name, daysAgo, time, content, details);
  }

  /**
   * Uses a group of that name if there is one, so that filling the drive again after 工作 was
   * removed doesn't make a second.
   */
  private pictureGroup(name: string): number {
    const { libraries } = this.store;
    const known = libraries
      .pictureGroups(this.top.space, wholeSight)
      .find((group) => group.name === name);
    return (
      known?.number ?? this.store.transaction(() => libraries.addPictureGroup(this.top.space, name))
    );
  }

  /**
   * Stores the content under its SHA-1 and then adds the records for it. In this order a failure
   * while writing leaves no record of a file whose content is absent.
   */
  private async file(
    folder: Folder,
    name: string,
    daysAgo: number,
    time: string,
    content: Buffer,
    details: MediaDetails = {},
  ): Promise<DriveFile> {
    const sha = createHash('sha1').update(content).digest('hex');
    const md5 = createHash('md5').update(content).digest('hex');
    const temporary = join(this.dataFolder, 'seed', newKey());
    await mkdir(join(this.dataFolder, 'seed'), { recursive: true });
    await writeFile(temporary, content, { mode: 0o600 });
    await this.blobs.adopt(temporary, sha);
    // Set after the last await and directly before the transaction, so that no other step can move
    // the clock in between.
    this.at(daysAgo, time);
    return this.store.transaction(() => {
      this.store.uploads.addContent(sha, content.length, md5);
      const file = this.store.files.add(folder, {
        name,
        size: content.length,
        sha,
        modified: this.clock.time,
        details,
        uploader: this.uin,
      });
      // Uploads to one folder on one day share this key: the twelve records of 项目资料 form one
      // batch, and the 24 travel pictures form three, for 8, 7 and 6 days back.
      const batch = `${folder.key} ${daysAgo}`;
      if (folder.space === this.top.space)
        this.store.activity.add(this.uin, ActivityAction.uploaded, { file: file.id }, batch);
      return file;
    });
  }

  /** Sets the clock back; never to a moment that is still to come. */
  private at(daysAgo: number, time: string): void {
    // Hours and minutes are local time: 1 and "21:40" mean yesterday at 21:40. For 0 and "00:26"
    // in a run at 00:05, the minimum below gives 00:05.
    const [hours, minutes] = time.split(':').map(Number);
    const moment = new Date(Date.now() - daysAgo * day).setHours(hours, minutes, 0, 0);
    this.clock.time = Math.min(moment, Date.now());
  }
}

/**
 * Wraps round the colour circle, so 420 becomes 60. Saturation and lightness stay fixed, which
 * keeps the pictures equally pale.
 */
function hue(degrees: number): string {
  return `hsl(${degrees % 360}, 75%, 72%)`;
}
