/*
 * Runs random commands against a team and compares what its links show with a simple model after
 * each step. `Walk` holds the keys of the folders and the links made so far. The model works out
 * from the team levels and the makers' membership what a link should hold, and `check` compares
 * that with the rights, the folder lists, the sizes and the creator's list of links. Refused
 * commands are part of the walk, and its story is printed when a check fails.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { walkAtRandom } from '@tests/randomWalks';
import type { CommandMessages, CommandName } from '@protocol';
import { sizeOf } from '../commands/access';
import type { Actor } from '../commands/command';
import type { ServiceCore } from '../part';
import type { Folder } from '../store/folders';
import { TeamLevel } from '../store/teams';
import { addTeam, type TestTeam } from '../teams/testing';
import { CommandError, startTestService, type TestService, type TestUser } from '../testing';

const STEPS = 30;
const TAKE_OFF = 3;

let service: TestService;
let core: ServiceCore;
let creator: TestUser;
let people: TestUser[];

beforeAll(async () => {
  service = await startTestService({
    // Adds no parts. It is used to get hold of the core, whose store and rights the model and the
    // checks read directly.
    moreParts(started) {
      core = started;
      return [];
    },
  });
  // SQLite then doesn't wait for the disk at each commit. A crash could lose data, which doesn't
  // matter for a service that is removed at the end.
  service.store.database.pragma('synchronous = OFF');
  creator = await service.addUser('creator');
  people = await Promise.all(['ada', 'ben', 'cleo'].map((name) => service.addUser(name)));
});
afterAll(() => service.remove());

interface Link {
  key: string;
  maker: TestUser;
  shared: string;
  /**
   * Stays true once the maker has been put out, even if they are added again. Ended links remain
   * in the walk, so the checks also prove that they don't come back to life.
   */
  hasEnded: boolean;
}

/** A team whose members come, go, and make links, while folders move and open and close. */
class Walk {
  readonly story: string[] = [];
  private readonly team: TestTeam;
  private readonly folders: string[] = [];
  private readonly links: Link[] = [];
  private readonly group: number;

  constructor(private readonly random: () => number) {
    this.team = addTeam(service, 'team', creator, people);
    this.group = service.store.teams.addGroup(this.team.uin, 'some').number;
    for (const name of ['common', 'plans']) {
      const levels = people.map((each): [TestUser, number] => [each, TeamLevel.edit]);
      this.folders.push(this.team.addFolder(name, levels));
    }
    for (let number = 1; number <= 5; number += 1) {
      const levels: [TestUser, number][] = this.random() < 0.5 ? [[this.pick(people), 0]] : [];
      // The parent is picked from the folders made so far, so the tree gets a random depth without
      // a cycle.
      this.folders.push(this.team.addFolder(`folder ${number}`, levels, this.pick(this.folders)));
    }
  }

  async step(): Promise<void> {
    const person = this.pick(people);
    const member_uin_list = [person.tickets.uin];
    const user_uin_list = member_uin_list;
    const [dir_key, dst_pdir_key] = [this.pick(this.folders), this.pick(this.folders)];
    const holder = this.pick([{ member_uin_list }, { member_group_id_list: [this.group] }]);
    const level = { dir_key, auth_level: TeamLevel.edit, ...holder };
    // Before the first link is made, `pick` returns undefined from the empty list, and the person
    // and folder picked above stand in. With a link, the third action below takes its maker off
    // the very folder that was shared. A blind draw among three people and seven folders would hit
    // a given pair once in 21 times.
    const { maker = person, shared = dir_key } = this.pick(this.links) ?? {};
    await this.pick([
      () => this.command('ZyvoTeamDirUserBatchOp', { ...level, op_type: this.pick([1, 2]) }),
      () => this.command('ZyvoTeamDirUserBatchOp', { ...level, op_type: TAKE_OFF }),
      () =>
        this.command('ZyvoTeamDirUserBatchOp', {
          dir_key: shared,
          member_uin_list: [maker.tickets.uin],
          op_type: TAKE_OFF,
        }),
      () =>
        this.command('ZyvoTeamGroupMemberOp', {
          member_group_id: this.group,
          member_uin_list,
          op_type: this.pick([1, 2]),
        }),
      () => this.command('DiskDirFileBatchMove', { dir_list: [{ dir_key }], dst_pdir_key }),
      () => this.share(person, dir_key),
      () => this.share(creator, dir_key),
      () => this.command('ZyvoTeamUserAdd', { user_uin_list }),
      async () => {
        // A refused removal leaves the member in the team, so their links must not be marked as
        // ended.
        if (!(await this.command('ZyvoTeamUserBatchDelete', { user_uin_list }))) return;
        for (const link of this.links) link.hasEnded ||= link.maker === person;
      },
    ])();
  }

  async check(): Promise<void> {
    const { store, rights } = core;
    const folders = this.folders.map((key) => store.folders.byKey(key)!);
    for (const link of this.links) {
      // The caller is no user, so whatever it may read comes from the link's key alone.
      const caller = { uin: 0, session: '', proof: { shareKey: link.key } };
      const guest: Actor = { store, rights, caller };
      const held = folders.filter((folder) => this.holds(link, folder));
      const seen = folders.filter((folder) => rights.allows(caller, 'read', folder));
      expect(namesOf(seen)).toEqual(namesOf(held));
      for (const folder of held) {
        const listed = store.folders.list(
          ...([folder.id, 'none', false, 0, -1] as const),
          rights.sightIn(caller, folder),
        );
        // Lists one level at a time: the folder's direct children must be those that the model
        // holds, with closed ones left out.
        expect(namesOf(listed)).toEqual(namesOf(held.filter(({ parent }) => parent === folder.id)));
      }
      const shared = held.find(({ key }) => key === link.shared);
      // The size counts folders below the shared one and not itself: if the link holds three
      // folders, it reports two.
      if (shared) expect(sizeOf(guest, shared).folders).toBe(held.length - 1);
    }
    const { item = [] } = await creator.command('ZyvoShareList', {}, this.team.head);
    // The list has the newest link first and omits ended ones. Of links a, b and c, where b has
    // ended, it should give c and a. One whose maker can't see the folder at present is still
    // listed, but with a result other than 0.
    const lasting = this.links.filter(({ hasEnded }) => !hasEnded).reverse();
    expect(item.map(({ share_key, result }) => [share_key, result === 0])).toEqual(
      lasting.map((link) => [link.key, this.holds(link, store.folders.byKey(link.shared)!)]),
    );
  }

  /** All that everybody finds there who sees the folder around it. */
  private holds(link: Link, folder: Folder): boolean {
    // Climbs from the folder to the shared one, where the maker's own sight decides. On the way, a
    // folder is closed if any one person sees its parent but not the folder itself. A folder
    // outside the link climbs past the top, where no parent is found, and isn't held.
    if (folder.key === link.shared) return !link.hasEnded && sees(link.maker, folder);
    const around = core.store.folders.byId(folder.parent ?? 0);
    const isClosed = people.some((each) => around && sees(each, around) && !sees(each, folder));
    return around !== undefined && !isClosed && this.holds(link, around);
  }

  private async share(maker: TestUser, dir_key: string): Promise<void> {
    const made = await this.command('ZyvoShareAddV2', { dir_list: [{ dir_key }] }, maker);
    if (!made) return;
    this.links.push({ key: made.share_key!, maker, shared: dir_key, hasEnded: false });
  }

  /** Answers nothing where it was refused. */
  private async command<Name extends CommandName>(
    name: Name,
    request: CommandMessages[Name]['request'],
    who = creator,
  ): Promise<CommandMessages[Name]['answer'] | undefined> {
    // Replaces folder keys by names, so that the story can be read. Other strings stay as they
    // are.
    const text = JSON.stringify(request, (_, value: unknown) =>
      typeof value === 'string' ? core.store.folders.byKey(value)?.name : value,
    );
    this.story.push(`${who.tickets.uin}: ${name} ${text}`);
    return who.command(name, request, this.team.head).catch((error: unknown) => {
      // Refusals are expected in a random walk. Any other error goes on and fails the test.
      if (!(error instanceof CommandError)) throw error;
      this.story.push(`  refused: ${error.message}`);
      return undefined;
    });
  }

  private pick<One>(some: readonly One[]): One {
    return some[Math.floor(this.random() * some.length)];
  }
}

/**
 * Any level counts as seeing, even 0. Only undefined means that the folder is closed to them.
 */
const sees = ({ tickets }: TestUser, folder: Folder) =>
  core.store.teamLevels.of(tickets.uin, folder) !== undefined;
/**
 * Sorted, so that comparisons don't depend on order. The names within a walk are distinct and can
 * stand for the folders.
 */
const namesOf = (folders: Folder[]) => folders.map(({ name }) => name).sort();

it('shows by a link what everybody sees there, and nothing once its maker has gone', () =>
  walkAtRandom(async (random) => {
    const walk = new Walk(random);
    try {
      for (let step = 0; step < STEPS; step += 1) {
        await walk.step();
        // Checking after each step means that the last command of the story is the one that broke
        // the rule.
        await walk.check();
      }
    } catch (error) {
      throw new Error(`${walk.story.join('\n')}\n${(error as Error).stack}`, { cause: error });
    }
  }));
