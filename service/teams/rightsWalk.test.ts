/*
 * Plays random deeds of a team's managers and members against the real store and commands, and
 * compares what the service allows with PlainRights, which is told of the same changes. Walk
 * begins deeds and lets one, picked at random, do a single step, so that a copy, download or
 * unpacking is interrupted by what others do. After each step it reads folders and files from the
 * database, tells the model where they lie, and then checks the owners and one reader. A command's
 * last step changes the model before that look, and the checks rest on both.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { finished } from 'node:stream/promises';
import { afterAll, beforeAll, it } from 'vitest';
import { walkAtRandom } from '@tests/randomWalks';
import type { CommandMessages, CommandName } from '@protocol';
import { unpack, type Unpacking } from '../archives/unpacking';
import { stepsOf, type CommandContext, type Commands } from '../commands/command';
import { fileCommands } from '../commands/files';
import { recycleBinCommands } from '../commands/recycleBin';
import type { ServiceCore } from '../part';
import { parcelOf } from '../readers/parcel';
import { Refusal } from '../refusal';
import { folderAbove, isFile, type Caller, type Item } from '../rights';
import type { Steps } from '../store/commits';
import type { DriveFile } from '../store/files';
import type { Folder } from '../store/folders';
import { Closed } from '../store/levelQueries';
import { TeamLevel } from '../store/teams';
import { startTestService, type TestService, type TestUser } from '../testing';
import type { BlobStore } from '../transfer/blobStore';
import type { Intake } from '../transfer/intake';
import { zipOf } from '../transfer/zipOf';
import { levelCommands } from './levelCommands';
import { memberCommands } from './memberCommands';
import { EVERYBODY, PlainRights, type Holder, type SeenFolder } from './plainRights';
import { addTeam, type TestTeam } from './testing';

/**
 * New deeds begin only during these steps; those still open afterwards are carried to their end.
 */
const STEPS = 150;
/** More than the streams of an archive hold, so that it opens a file only when the one before was taken. */
const SIZE = 1 << 20;

/**
 * Called directly instead of being sent by a user, so that the walk can stop between the steps of
 * one command.
 */
const commands = {
  ...fileCommands,
  ...recycleBinCommands,
  ...levelCommands,
  ...memberCommands,
} as Commands;

let service: TestService;
let core: ServiceCore;
let managers: TestUser[];
let members: TestUser[];

beforeAll(async () => {
  service = await startTestService({
    moreParts(started) {
      core = started;
      return [];
    },
  });
  // SQLite then doesn't wait for the disk at each commit, of which a walk makes very many. The
  // data is removed afterwards, so it needn't survive a crash.
  service.store.database.pragma('synchronous = OFF');
  writeFileSync(join(service.dataFolder, 'content'), Buffer.alloc(SIZE));
  const add = (...names: string[]) => Promise.all(names.map((name) => service.addUser(name)));
  managers = await add('creator', 'manager');
  members = await add('ada', 'ben', 'cleo');
});
afterAll(() => service.remove());

const uinOf = ({ tickets }: TestUser) => tickets.uin;
const callerOf = (uin: number): Caller => ({ uin, session: '', proof: {} });
const nameOf = (uin: number) => service.store.accounts.byUin(uin)!.nickname;

/** What somebody does in steps, between which others have theirs. */
interface Deed {
  who: TestUser;
  /**
   * Goes into the story again at each step, which shows how the deeds were interleaved.
   */
  text: string;
  /** The moment of the rights at which it began. */
  begun: number;
  /** Answers whether it has ended. */
  step: () => boolean | Promise<boolean>;
}

/** People at work in a team, each at something of their own, until one of them reads or loses too much. */
class Walk {
  readonly story: string[] = [];
  /**
   * Downloads and unpackings add to it while they run; goOn throws whatever has gathered once its
   * step is over.
   */
  private readonly faults: string[] = [];
  private readonly team: TestTeam;
  private readonly rights: PlainRights;
  private folders: SeenFolder[] = [];
  private files: DriveFile[] = [];
  /** Those that are gone for ever count as they were. */
  private readonly everSeen = new Map<string, DriveFile>();
  private deeds: Deed[] = [];

  constructor(private readonly random: () => number) {
    const [creator, ...others] = managers;
    this.team = addTeam(service, 'team', creator, members, others);
    this.rights = new PlainRights(this.team.top);
    // Only members are entered, so the model gives managers no level, and the checks leave them
    // out.
    for (const member of members) this.rights.groups.get(EVERYBODY)!.add(uinOf(member));
    const { number: group } = service.store.teams.addGroup(this.team.uin, 'some');
    this.rights.groups.set(`group ${group}`, new Set());
    const places = members.map((owner) => this.addFolder(`top of ${nameOf(uinOf(owner))}`, owner));
    // A folder made here can be the parent of a later one, so levels may come to lie at several
    // depths.
    for (let number = 1; number <= 6; number += 1) {
      places.push(this.addFolder(`folder ${number}`, undefined, this.pick(places)));
    }
    // The first member's folder is opened to everybody, in the store and in the model alike, or
    // the two would disagree from the start.
    const common = service.store.folders.byKey(places[0])!;
    const { id: everybody } = service.store.teams.group(this.team.uin, 0)!;
    service.store.teamLevels.set(common, { group: everybody }, TeamLevel.upload);
    this.rights.set(common.key, EVERYBODY, TeamLevel.upload);
    this.look();
  }

  async run(steps: number): Promise<void> {
    for (let step = 0; step < steps || this.deeds.length > 0; step += 1) {
      // At least one deed is open before each step, and each further attempt has a chance of 0.3.
      // The loop also repeats when the pick began nothing, as unpacking does for a folder.
      while (step < steps && (this.deeds.length === 0 || this.random() < 0.3)) this.begin();
      await this.goOn(this.pick(this.deeds));
    }
  }

  private async goOn(deed: Deed): Promise<void> {
    // Taken before the step, which may move or delete these very files.
    const owned = this.ownedBesides(deed.who);
    this.story.push(deed.text);
    // Started within a promise, so that a step that throws at once is caught like one that rejects
    // later.
    const hasEnded = await Promise.resolve()
      .then(deed.step)
      .catch((error: unknown) => {
        // A refusal is an ordinary end of a deed; any other error ends the walk.
        if (!(error instanceof Refusal)) throw error;
        this.story.push(`  refused: ${error.message}`);
        return true;
      });
    if (hasEnded) this.deeds.splice(this.deeds.indexOf(deed), 1);
    this.look(deed);
    this.checkOwners(owned);
    this.checkReader(uinOf(this.pick(members)));
    if (this.faults.length > 0) throw new Error(this.faults.join('\n'));
  }

  private pick<One>(some: readonly One[]): One {
    // An empty list gives undefined, on which the choice of a deleted item in begin relies.
    return some[Math.floor(this.random() * some.length)];
  }

  /** A folder with a file, on which some have a level. The owner's one lies at the top. */
  private addFolder(name: string, owner?: TestUser, parent?: string): string {
    const { edit, upload, read } = TeamLevel;
    const nothing = undefined;
    const levels = members.flatMap((user): [TestUser, number][] => {
      if (user === owner) return [[user, TeamLevel.owner]];
      if (parent && this.rights.ownerOf({ key: parent }) === uinOf(user)) return [];
      // In a folder without an owner, 0 is stored as an entry and ends the member's search for a
      // level further up, while undefined, two times in five, stores nothing.
      const level = this.pick(
        owner ? [edit, edit, upload, read] : [0, edit, read, nothing, nothing],
      );
      return level === undefined ? [] : [[user, level]];
    });
    const key = this.team.addFolder(name, levels, parent);
    for (const [user, level] of levels) this.rights.set(key, uinOf(user), level);
    service.addFile(key, `file of ${name}`, SIZE);
    return key;
  }

  private begin(): void {
    const { folders, files } = this;
    const isLive = ({ recycled }: Item) => recycled === null;
    // Only the top of what was deleted together: whatever lies within it has a folder above.
    const isEntry = (item: Item) => !isLive(item) && folderAbove(item) === null;
    const anybody = this.pick([...managers, ...members]);
    const manager = this.pick(managers);
    const member = this.pick(members);
    const item = this.pick<Item>([...folders, ...files].filter(isLive));
    const target = this.pick(folders.filter(isLive));
    // While the bin is empty, a live item is named instead, so the command is tried on something
    // that isn't in the bin.
    const deleted = this.pick<Item>([...folders, ...files].filter(isEntry)) ?? item;
    const place = { dst_pdir_key: target.key };
    // Only the picked one is called. Setting a level stands here twice, once for managers alone,
    // and so comes up twice as often as any other deed.
    this.pick([
      () => this.setLevel(anybody, target),
      () => this.setLevel(manager, target),
      () => this.changeGroup(manager, uinOf(member)),
      () => this.command(anybody, 'DiskDirFileBatchMove', { ...named(item), ...place }),
      () => this.command(anybody, 'DiskDirFileBatchCopy', { ...named(item), ...place }),
      () => this.command(anybody, 'DiskDirFileBatchDelete', named(item)),
      () => this.command(anybody, 'DiskRecycleDirFileClear', named(deleted)),
      () => {
        const request = { ...named(deleted, 'recycle_'), ...this.pick([place, {}]) };
        this.command(anybody, 'DiskRecycleDirFileBatchRestore', request);
      },
      () => this.download(member, target),
      () => isFile(item) && this.unpack(member, item),
    ])();
  }

  private add(who: TestUser, text: string, step: Deed['step']): void {
    // Kept from the beginning, because the model judges a copy by all moments since then: a holder
    // is shut out of it only if the original was closed to them at each.
    const { moment: begun } = this.rights;
    this.deeds.push({ who, text: `${nameOf(uinOf(who))}: ${text}`, begun, step });
  }

  private command<Name extends CommandName>(
    who: TestUser,
    name: Name,
    request: CommandMessages[Name]['request'],
    done = () => {},
  ): void {
    const uin = uinOf(who);
    const account = service.store.accounts.byUin(uin);
    // What was cleared is freed between what others do.
    const afterCommit = () =>
      this.addSteps(who, 'frees', service.store.recycleBin.free(this.team.uin));
    const context = { ...core, caller: callerOf(uin), account, head: this.team.head, afterCommit };
    const handle = commands[name] as (context: CommandContext, request: object) => object;
    const steps = stepsOf(() => handle(context as unknown as CommandContext, request));
    const items = [...this.folders, ...this.files];
    // Puts names in place of keys, to make the story readable. A string that is no known key is
    // left out, while numbers such as op_type stay.
    const text = JSON.stringify(request, (_, value: unknown) =>
      typeof value === 'string' ? items.find(({ key }) => key === value)?.name : value,
    );
    this.addSteps(who, `${name} ${text}`, steps, done);
  }

  private addSteps(who: TestUser, text: string, steps: Steps<unknown>, done = () => {}): void {
    this.add(who, text, () => {
      // Each step is a transaction of its own, so others can commit between two of them. `done`
      // runs only after the last one, and a refused command therefore leaves the model's levels
      // and groups as they were.
      const hasEnded = service.store.transaction(() => steps.next()).done ?? false;
      if (hasEnded) done();
      return hasEnded;
    });
  }

  private setLevel(who: TestUser, { key: dir_key }: Folder): void {
    const holder = this.pick<Holder>([uinOf(this.pick(members)), ...this.rights.groups.keys()]);
    // As the callback below mirrors it, 1 adds a holder, 2 sets their level and 3 takes them off.
    const op_type = this.pick([1, 2, 2, 3]);
    const auth_level = this.pick([30, 40, 50, 60]);
    const asked =
      typeof holder === 'number'
        ? { member_uin_list: [holder] }
        : { member_group_id_list: [numberOf(holder)] };
    const request = { dir_key, op_type, auth_level, ...asked };
    this.command(who, 'ZyvoTeamDirUserBatchOp', request, () => {
      if (op_type === 1) this.rights.add(dir_key, holder, auth_level);
      else this.rights.set(dir_key, holder, op_type === 3 ? Closed.takenOff : auth_level);
    });
  }

  private changeGroup(who: TestUser, uin: number): void {
    const [group, people] = this.pick([...this.rights.groups]);
    const isIn = people.has(uin);
    const join = () => this.rights.putIn(uin, group);
    if (group !== EVERYBODY) {
      const member_group_id = numberOf(group);
      const request = { member_group_id, member_uin_list: [uin], op_type: isIn ? 2 : 1 };
      this.command(who, 'ZyvoTeamGroupMemberOp', request, isIn ? () => people.delete(uin) : join);
    } else if (isIn) {
      // In the model, folders that the leaving member owned pass to the creator, who is the first
      // of the managers.
      const leave = () => this.rights.putOut(uin, uinOf(managers[0]));
      this.command(who, 'ZyvoTeamUserBatchDelete', { user_uin_list: [uin] }, leave);
    } else this.command(who, 'ZyvoTeamUserAdd', { user_uin_list: [uin] }, join);
  }

  private download(who: TestUser, { key, name }: Folder): void {
    const uin = uinOf(who);
    const step = inSteps(async (stop) => {
      /** Asked for once the archive comes to the file. */
      const pathOf = (sha: string) => {
        // One content may belong to several files, and it is enough that a single one of them may
        // be read.
        const alike = [...this.everSeen.values()].filter((file) => file.sha === sha);
        if (!alike.some((file) => this.rights.mayRead(uin, file)))
          this.faults.push(`${nameOf(uin)} still downloads ${alike[0].name}`);
        // Halts the archive until this deed's next step, so that levels can change before it opens
        // another file.
        archive.pause();
        void stop().then(() => archive.resume());
        return join(service.dataFolder, 'content');
      };
      const actor = { ...core, caller: callerOf(uin) };
      const chosen = { folders: [key], files: [] };
      const hold = (sha: string) => ({
        // A getter, so that the rights are checked when the path is asked for and not already when
        // the content is held.
        get path() {
          return pathOf(sha);
        },
        letGo() {},
      });
      const blobs = { hold } as BlobStore;
      // Nobody takes the archive's data, so it has to be set flowing, or it would never finish.
      const archive = zipOf(uin, actor, blobs, chosen).resume();
      // An archive that breaks off ends the deed like a complete one; what counts is whether a
      // file was opened against the rights.
      await finished(archive).catch(() => {});
    });
    this.add(who, `downloads ${name}`, step);
  }

  /** Into their own drive. The archive has been read already, and its files have only to be placed. */
  private unpack(who: TestUser, archive: DriveFile): void {
    const uin = uinOf(who);
    const step = inSteps(async (stop) => {
      // Each in a folder of its own, or all would come in one go.
      const entries = [0, 1, 2].map((number) => ({
        kind: 'file',
        number,
        names: [`${number}`, 'a'],
      }));
      const needs = { bytes: 1, levels: 1, items: 6 };
      const plan = { safe: parcelOf(entries), leavesSomeOut: false, wanted: [], needs };
      // Nothing is read from the archive itself: the plan is the one made above, and following it
      // ends at once.
      const readers = { read: () => Promise.resolve(plan), follow: () => Promise.resolve('done') };
      const take: Intake['take'] = async (_, { folderKey, name, alongside }) => {
        // Waits for the deed's next step, so that the archive can be closed to this person between
        // two files.
        await stop();
        return service.store.transaction(() => {
          const file = service.addFile(folderKey, name, 1);
          // If this throws, the check below isn't reached, so only a file that was really placed
          // can become a fault.
          alongside?.(file);
          if (!this.rights.mayRead(uin, archive))
            this.faults.push(`${nameOf(uin)} still unpacks ${archive.name}`);
          return file;
        });
      };
      const task = {
        ...core,
        caller: callerOf(uin),
        input: { fileKey: archive.key, sha: archive.sha, folderKey: who.mainFolder, batch: '' },
        folder: mkdtempSync(join(service.dataFolder, 'unpacked-')),
        signal: new AbortController().signal,
        note: (state: Unpacking['state']) => void (task.state = state),
      } as unknown as Unpacking;
      await unpack({ ...core, readers, intake: { take } } as unknown as ServiceCore, task);
    });
    this.add(who, `unpacks ${archive.name}`, step);
  }

  /** Contents with their owners, from whom this person can't take them. */
  private ownedBesides(who: TestUser): [sha: string, owner: number][] {
    if (managers.includes(who)) return [];
    return this.files.flatMap((file): [string, number][] => {
      const owner = this.rights.ownerOf(file) as number | undefined;
      if (!owner || owner === uinOf(who)) return [];
      // Counted only where the service lets the owner change the file before the step, as
      // otherwise the step could take nothing from them.
      return core.rights.allows(callerOf(owner), 'change', file) ? [[file.sha, owner]] : [];
    });
  }

  /** They have the content in the team, or find it in the recycle bin. */
  private checkOwners(owned: [sha: string, owner: number][]): void {
    for (const [sha, owner] of owned) {
      // Found by content and not by key, so that a copy left to the owner counts when the file
      // itself has gone elsewhere.
      const alike = this.files.filter((file) => file.sha === sha);
      if (alike.some((file) => core.rights.allows(callerOf(owner), 'change', file))) continue;
      this.faults.push(`${nameOf(owner)} has lost ${alike[0]?.name ?? 'a file'}`);
    }
  }

  /** A file is open to them where its folder is. */
  private checkReader(uin: number): void {
    const alone = this.files.filter(({ folder }) => folder === null);
    for (const item of [...this.folders, ...alone]) {
      const isRead = core.rights.allows(callerOf(uin), 'read', item);
      const isEdited = core.rights.allows(callerOf(uin), 'change', item);
      const level = this.rights.levelOf(uin, item);
      // Too much access is a fault for whoever has it. Too little is reported only for those who
      // own a folder around the item, below.
      if (isRead && level === undefined) this.faults.push(`${nameOf(uin)} reads ${item.name}`);
      // Negated so that an undefined level is a fault too, since comparing undefined with a number
      // gives false.
      if (isEdited && !(level! <= TeamLevel.edit))
        this.faults.push(`${nameOf(uin)} edits ${item.name}`);
      if (!isRead && this.rights.ownsAround(uin, item))
        this.faults.push(`${nameOf(uin)} owns what is around ${item.name}, and doesn't see it`);
    }
  }

  /** Without what is still being copied, and what is gone for ever with the folder at its top. */
  private look(deed?: Deed): void {
    const select = (what: string) =>
      service.store.database
        .prepare(`SELECT *, (SELECT state FROM recycle_bin WHERE id = recycled) AS state ${what}`)
        .all(this.team.uin);
    const folders = select(`, (SELECT original FROM stand_ins WHERE folder = id) AS original
      FROM folders WHERE space = ?`) as (SeenFolder & { state: string })[];
    const files = select('FROM files WHERE space = ?') as (DriveFile & { state: string })[];
    const byId = new Map(folders.map((folder) => [folder.id, folder]));
    // Climbs to the topmost folder and goes by its state alone, so a file two folders deep in an
    // unfinished copy is left out with it.
    const isThere = (item: Item & { state: string }): boolean => {
      const above = byId.get(folderAbove(item) ?? 0);
      return above ? isThere(above) : item.state !== 'draft' && item.state !== 'cleared';
    };
    this.folders = folders.filter(isThere);
    this.files = files.filter(isThere);
    for (const file of this.files) this.everSeen.set(file.key, file);
    // Undefined for a manager. A folder that a member moves keeps its owner in the model; one that
    // a manager moves does so only when it comes to the top.
    const editor = deed && !managers.includes(deed.who) ? uinOf(deed.who) : undefined;
    this.rights.look(this.folders, this.files, editor, deed?.begun);
  }
}

const numberOf = (group: Holder) => Number(String(group).replace('group ', ''));

function named(item: Item, prefix = ''): object {
  return isFile(item)
    ? { file_list: [{ [`${prefix}file_id`]: item.key }] }
    : { dir_list: [{ [`${prefix}dir_key`]: item.key }] };
}

/** Work that goes on only from one of its stops to the next. */
function inSteps(work: (stop: () => Promise<void>) => Promise<void>): Deed['step'] {
  // `goOn` releases the work from its stop, and `pause` ends the step under way. Each keeps only
  // the latest, so the work may wait at no more than one stop at a time.
  let goOn = () => {};
  let pause = () => {};
  const stop = () => {
    pause();
    return new Promise<void>((resolve) => (goOn = resolve));
  };
  let end: Promise<boolean> | undefined;
  return () => {
    // Has to be set before the work runs, which may reach its first stop at once.
    const paused = new Promise<boolean>((resolve) => (pause = () => resolve(false)));
    goOn();
    // The work starts at the first step, and later ones share its promise. With two stops the
    // steps answer false, false and true; an error in the work rejects the step.
    end ??= work(stop).then(() => true);
    return Promise.race([paused, end]);
  };
}

it('lets nobody read what their levels deny them, and no owner lose anything', () =>
  walkAtRandom(async (random) => {
    const walk = new Walk(random);
    // Adds the last 40 lines of the story, as a fault alone doesn't tell which deeds led to it.
    await walk.run(STEPS).catch((error: Error) => {
      throw new Error(`${walk.story.slice(-40).join('\n')}\n${error.stack}`);
    });
  }));
