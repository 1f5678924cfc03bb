/*
 * Checks that a list which says it is whole really matches the service's store, even while items
 * come, go and move during loading. Each kind of list brings a way to show it, ways to alter it
 * and a query for the keys that belong in it; one test per kind then takes random walks over it. A
 * walk brings the list to a size, loads it with alterations before the requests, and compares the
 * result with each recorded state of the store. The service is shared by all tests, the user
 * belongs to the running one.
 */
import { afterAll, beforeAll, expect, it, onTestFinished, vi } from 'vitest';
import { Library } from '@base/fileKinds';
import { SortField } from '@bridge';
import type { RequestSpace } from '@protocol';
import { Listing, type PagePlace } from '@core/listing';
import { folderSource } from '@core/listing/folderSource';
import { startTestWindow } from '@core/testWindow';
import { DeletedNotes, deletedListing } from '@features/notes/deletedNotes';
import { signInClient } from '@main/sdk/testing';
import { createSafebox } from '@service/safebox/testing';
import { ActivityAction } from '@service/store/activity';
import type { DriveFile } from '@service/store/files';
import { newKey } from '@service/store/keys';
import { addTeam } from '@service/teams/testing';
import { startTestService, type TestService, type TestUser } from '@service/testing';
import { FileNode } from '@shared/model/fileNode';
import { ItemCollection } from '@shared/model/itemCollection';
import type { ItemHolder, ListItem } from '@shared/model/listItem';
import { RecycleNode } from '@shared/model/recycleNode';
import { namespace as diskServices } from '@shared/requests/diskServices';
import { namespace as searchServices } from '@shared/requests/searchServices';
import { namespace as shareServices } from '@shared/requests/shareServices';
import { driveSpace, groupSpace, safeboxSpace, teamSpace, type Space } from '@shared/spaces';
import { DayFeed } from '@views/recent/dayFeed';
import { librarySource } from '@views/recipe/librarySource';
import { linkView } from '@views/recipe/linkView';
import { binListing } from '@views/recipe/recycleBin';
import { HitList, SearchType } from '@views/search/hitList';
import { walkAtRandom } from './randomWalks';

// Beside the main process, which finds its files as Node.js does, there is a page.
await vi.hoisted(async () => {
  // Runs before the static imports, so a module that looks for a document while it loads finds
  // one.
  const { builtinEnvironments } = await import('vitest/runtime');
  await builtinEnvironments['happy-dom'].setup(globalThis, {});
});

const KEPT_FOR = 1e9;
/**
 * Saved with each file that `files` adds, as this is what the searches in text, pictures and tags
 * look for.
 */
const WORD = '合同';
/**
 * A list starts with at least this many items, more than the 100 that `anyOrder` asks for at once,
 * so it takes more than one page.
 */
const FEWEST = 150;
const MOST = 1200;

type Random = () => number;

/** A list as a view has it. */
interface Shown {
  listing: Listing<ListItem, ItemHolder<ListItem>>;
  holder: ItemHolder<ListItem>;
  /** Where the list has a way of its own to begin. */
  begin?(): Promise<void>;
}

/** One kind of list, and what another machine does to it. Places go from 0, the front, to 1. */
interface Kind {
  show(random: Random): Shown | Promise<Shown>;
  add(place: number): void;
  /** Each with any one of the items. The first takes it out of the list. */
  deeds: ((key: string, place: number) => void)[];
  keys(): string[];
  /** What happens in this client meanwhile. */
  meanwhile?: (() => void)[];
}

let service: TestService;
/**
 * Replaced at the start of each test, so the kinds may read it only when they are called.
 */
let user: TestUser;

beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.remove());

/** The window's road to the service leads through the main process and its engines. */
async function startWindow(): Promise<void> {
  const { disk, team, relq, close } = await signInClient(service.address, user.tickets);
  onTestFinished(() => close());
  const inSpace = (space: RequestSpace) => ({
    disk: disk.inSpace(space),
    team: team.inSpace(space),
  });
  startTestWindow({
    sdk: { disk, team, inSpace },
    'relq.invoke': (command: never) => relq.invoke(command),
  });
}

interface Files {
  top?: string;
  /** Of their names. */
  ending: string;
  /** Which files of the space belong to the list, in words of the database; without it all. */
  condition?: string;
  /** For a new file. */
  arrive?(file: DriveFile): void;
  show: Kind['show'];
}

/** A list of files, whose dates and names run alike. */
function files({ top = user.mainFolder, ending, condition = 'TRUE', arrive, show }: Files): Kind {
  const { store } = service;
  const { search, pictureWords } = store;
  const folder = store.folders.byKey(top)!;
  // Target of the third deed. For the list of one folder a move there takes the file out; in a
  // whole library it stays.
  const elsewhere = store.folders.add(folder, 'elsewhere');
  // Fifteen decimals give all names the same length, so they sort as the numbers do, and places a
  // millionth apart stay distinct: 0.25 becomes 0.250000000000000.
  const nameAt = (place: number) => `${place.toFixed(15)}${ending}`;
  const withFile =
    (act: (file: DriveFile, place: number) => void) => (key: string, place: number) =>
      act(store.files.byKey(key)!, place);
  return {
    show,
    add(place) {
      // This number falls as the name rises: place 0.25 gives 750,000,001 and place 0.75 gives
      // 250,000,001. It is never 0.
      const file = service.addFile(top, nameAt(place), 1 + Math.floor(1e9 * (1 - place)));
      // Nobody has to read it.
      search.saveText(file.sha, WORD);
      for (const field of ['text', 'tags'] as const) pictureWords.save(field, file.sha, WORD);
      arrive?.(file);
    },
    deeds: [
      withFile((file) => store.recycleBin.putFile(file, KEPT_FOR)),
      withFile((file, place) => store.files.rename(file, nameAt(place))),
      withFile((file, place) => store.files.move(file, elsewhere, nameAt(place))),
    ],
    // Asks the database directly and not through the lists that are being tested. The condition is
    // spliced into the statement, so it has to be SQL.
    keys: () =>
      store.database
        .prepare<[number], string>(
          `SELECT key FROM files WHERE space = ? AND recycled IS NULL AND ${condition}`,
        )
        .pluck()
        .all(folder.space),
  };
}

/** The same order for all pages of a list. */
function anyOrder(random: Random, fields: number[]) {
  // Drawn once for each shown list and not inside the returned function, because pages fetched in
  // different orders would not fit together.
  const sortField = fields[Math.floor(random() * fields.length)]!;
  const sortReverse = random() < 0.5;
  return () => ({ sortField, sortReverse, count: 100 });
}

function folder(space: Space, top: string): Kind {
  const { id } = service.store.folders.byKey(top)!;
  const kind = files({
    top,
    ending: '.bin',
    condition: `folder = ${id}`,
    show: (random) => {
      const order = anyOrder(random, [SortField.name, SortField.time]);
      const listing = new Listing(folderSource({ space: () => space, order, failed }));
      return shown(listing, new FileNode({ dir_key: top }));
    },
  });
  // A dialog lists the same folder.
  const listAgain = () => space.listFolders?.({ dirKey: top, pdirKey: '' }).then(() => {}, failed);
  return { ...kind, meanwhile: [listAgain] };
}

function library(
  ending: string,
  choice: Parameters<typeof librarySource>[0],
  more: Partial<Files> = {},
): Kind {
  return files({
    ending,
    show: (random) => {
      const order = anyOrder(random, [SortField.name, SortField.time, SortField.size]);
      return shown(new Listing(librarySource(choice, order)), new FileNode({ dir_key: ending }));
    },
    ...more,
  });
}

function hits(type: SearchType, ending: string): Kind {
  return files({
    ending,
    show: () => {
      const hits = new HitList(type);
      // Each name holds the ending, so it serves as the keyword for names; the other types look
      // for the word saved with the files.
      const keyword = type === SearchType.name ? ending : WORD;
      const search = { service: searchServices('PERSON'), keyword, location: 0, failed };
      // A search begins through the hit list itself, which is also the holder, so the test calls
      // `begin` here instead of `listing.load`.
      return { ...shown(hits.listing, hits), begin: () => hits.start(search) };
    },
  });
}

function bin(top: string, service_: Parameters<typeof binListing>[0]): Kind {
  const { store } = service;
  const { space } = store.folders.byKey(top)!;
  const ofKey = (act: (file: DriveFile) => void) => (key: string) => act(store.files.byKey(key)!);
  return {
    show: () => shown(binListing(service_), new RecycleNode({ dir_key: 'bin' })),
    // A file has to exist before it can go into the bin; the place only decides its name.
    add: (place) =>
      store.recycleBin.putFile(service.addFile(top, `${place.toFixed(15)}.log`, 1), KEPT_FOR),
    deeds: [
      ofKey((file) => store.recycleBin.restoreFile(file, store.folders.byKey(top)!)),
      ofKey((file) => store.transaction(() => [...store.recycleBin.clear(file.recycled!)])),
    ],
    keys: () => Array.from(store.recycleBin.listFiles(space), ({ key }) => key),
  };
}

function links(top: string, services: ReturnType<typeof shareServices>): Kind {
  const { shares, folders } = service.store;
  const { id: folder, space } = folders.byKey(top)!;
  const maker = user.tickets.uin;
  return {
    show: () => {
      const { listing } = linkView('share', () => services).state();
      return shown(listing, new ItemCollection());
    },
    add() {
      const { id } = shares.add({ maker, space, name: 'a', kind: 'items', auth_level: 1 });
      shares.addItem(id, { folder });
    },
    deeds: [(key) => shares.remove(shares.byKey(key)!.id)],
    keys: () => shares.list(space, maker, 0, -1).map(({ key }) => key),
  };
}

function today(): Kind {
  const { activity, folders, database } = service.store;
  const { uin } = user.tickets;
  const place = folders.byKey(user.mainFolder)!;
  // Leads from the id of an activity to its batch, so that a later deed can do more in the same
  // batch.
  const batches = new Map<string, string>();
  const latest = database.prepare('SELECT max(id) FROM activity').pluck();
  const ofToday = () => {
    const day = activity.dayBefore(uin, Number.MAX_SAFE_INTEGER) ?? 0;
    return activity.list(uin, day, { modified: Number.MAX_SAFE_INTEGER, id: 0 }, -1);
  };
  const act = (batch: string) => {
    const { id } = folders.add(place, newKey());
    activity.add(uin, ActivityAction.made, { folder: id }, batch);
  };
  return {
    // Needs at least one activity, or the feed has no first day to show; `resize` has run by then.
    async show() {
      const { feed_list } = await diskServices('PERSON').fetchDayFeedList({ loadType: 1 });
      const day = new DayFeed(feed_list![0]!);
      return shown(day['listing'], day);
    },
    add() {
      const batch = newKey();
      act(batch);
      // Read right after `act`, while the newest id is still that of this batch.
      batches.set(String(latest.get()), batch);
    },
    deeds: [(key) => activity.hide(uin, [Number(key)]), (key) => act(batches.get(key)!)],
    keys: () => ofToday().map(({ id }) => String(id)),
  };
}

function deletedNotes(): Kind {
  const { notes } = service.store;
  const { uin } = user.tickets;
  const fields = { group_id: 1, type: 1, subtype: 0, title: 'note', summary: '', thumb: '' };
  return {
    show: () => {
      const none = { noteList: [], loadDone: false, delNoteNum: 0 };
      return shown(deletedListing(), new DeletedNotes(none));
    },
    add: () => notes.recycle(notes.add(uin, fields, { content: 'a', words: 'a' }), KEPT_FOR),
    deeds: [
      (key) => notes.restore(notes.byKey(uin, key)!),
      (key) => notes.clear(notes.byKey(uin, key)!),
    ],
    keys: () => notes.listDeleted(uin).map((id) => notes.byId(id)!.key),
  };
}

const failed = (error: unknown) => console.error(error);
const shown = (listing: object, holder: object) => ({ listing, holder }) as Shown;

/**
 * They are functions because they need the service and the user, which exist only once a test
 * runs.
 */
const kinds: Record<string, () => Kind | Promise<Kind>> = {
  全部: () => folder(driveSpace, user.mainFolder),
  'a folder': () => folder(driveSpace, newFolder(user.mainFolder)),
  'a folder of a team'() {
    const { uin, addFolder } = addTeam(service, 'design', user);
    return folder(teamSpace(uin), addFolder('plans'));
  },
  'a shared group'() {
    const { store } = service;
    const { top_folder } = store.groups.add(user.tickets.uin, 'family');
    const { key } = store.folders.byId(top_folder)!;
    const owner = { share_root_dir_uin: user.tickets.uin, share_root_dir_key: key };
    return folder(groupSpace(owner), key);
  },
  async 保险箱() {
    const { safe_token, top } = await createSafebox(user, 'secret');
    // Kept in a variable because the space may renew it; whoever asks later then gets the fresh
    // one.
    let token = safe_token;
    const space = safeboxSpace({ get: () => token, renew: (fresh) => (token = fresh) });
    return folder(space, top);
  },
  文档: () => library('.vsd', { libId: Library.documents }),
  图片: () => library('.png', { libId: Library.pictures }),
  音乐: () => library('.mp3', { libId: Library.music }),
  视频: () => library('.mp4', { libId: Library.videos }),
  'a group of 文档': () =>
    library('.pdf', { libId: Library.documents, suffixList: { groupId: 4 } }),
  'a group of 图片'() {
    const { libraries, files } = service.store;
    const { space } = service.store.folders.byKey(user.mainFolder)!;
    const groupId = libraries.addPictureGroup(space, 'journey');
    const put = (group: number) => (file: DriveFile) => libraries.setGroup(file, group);
    // Only pictures of this group count, so each new one is put into it on arrival.
    const more = { condition: `library_group = ${groupId}`, arrive: put(groupId) };
    const kind = library('.gif', { libId: Library.pictures, groupId }, more);
    return { ...kind, deeds: [...kind.deeds, (key: string) => put(1)(files.byKey(key)!)] };
  },
  回收站: () => bin(user.mainFolder, () => diskServices('PERSON')),
  '回收站 of a team'() {
    const { uin, addFolder } = addTeam(service, 'sales', user);
    return bin(addFolder('plans'), () => diskServices.ofTeam(uin));
  },
  links: () => links(newFolder(user.mainFolder), shareServices('PERSON')),
  'links of a team'() {
    const { uin, addFolder } = addTeam(service, 'press', user);
    return links(addFolder('plans'), shareServices.ofTeam(uin));
  },
  'hits by name': () => hits(SearchType.name, '.zip'),
  'hits in documents': () => hits(SearchType.text, '.docx'),
  'hits in pictures': () => hits(SearchType.ocr, '.jpg'),
  'hits by tags': () => hits(SearchType.tag, '.jpg'),
  'a day of 最近': today,
  'the deleted notes': deletedNotes,
};

const newFolder = (above: string) =>
  service.store.folders.add(service.store.folders.byKey(above)!, newKey()).key;

it.each(Object.keys(kinds))(
  'shows all of %s once it says so, whatever another machine does meanwhile',
  async (name) => {
    // Each kind has a user of its own, so its lists do not see the items of another kind.
    user = await service.addUser(name.replaceAll(' ', '-'));
    let minutes = 0;
    const { now } = Date;
    // Calls the real clock taken above; through `Date.now` it would call itself. `walkAtRandom`
    // took its own copy on loading, so the jumps made here do not cut the walks short.
    vi.spyOn(Date, 'now').mockImplementation(() => now() + minutes * 60_000);
    onTestFinished(() => void vi.restoreAllMocks());
    await startWindow();
    // Made once for all walks: what one walk leaves behind is where the next begins, after
    // `resize` has brought it to its size.
    const kind = await kinds[name]!();
    await walkAtRandom(async (random) => {
      resize(kind, random);
      const { listing, holder, begin } = await kind.show(random);
      /** What belonged in the list at each moment. */
      const moments = [kind.keys()];
      // Each change is followed by a snapshot, so that the states a list could have seen are all
      // on record.
      const act = () => {
        change(kind, random);
        moments.push(kind.keys());
      };
      // About one walk in five goes without alterations, and there the listing must report no
      // tears.
      const isQuiet = random() < 0.2;
      let tears = 0;
      beforeEachPage(listing, (place) => {
        tears = Math.max(tears, place.tears);
        if (isQuiet) return;
        if (random() < 0.7) act();
        // The engines' copy has had its time.
        if (random() < 0.3) minutes += 6;
        if (random() < 0.2) kind.meanwhile?.forEach((happen) => happen());
      });
      await (begin ? begin() : listing.load(holder));
      // Loads up to three more pages one by one, so that `loadAll` takes over at different points.
      for (let pages = Math.floor(4 * random()); pages > 0; pages -= 1) await listing.loadMore();

      // Alterations by the clock can also fall between a request and its answer, which those made
      // before each page cannot.
      const others = !isQuiet && random() < 0.5 ? setInterval(act, 20) : undefined;
      const isWhole = await listing.loadAll();
      clearInterval(others);
      // Folders such as `elsewhere` are left out, since the keys of a file list name files only.
      const listed = holder.getKidNodes().flatMap((item) => (item.isDir?.() ? [] : item.getId()));
      // The list need not show the latest state, only one that was true at some moment: if it
      // equals the third of five snapshots, that one has a total of 0 and sorts to the front.
      const faults = moments
        .map((keys) => faultsOf(listed, keys))
        .sort((a, b) => a.total - b.total);
      expect({ isWhole, ...faults[0] }).toEqual({ isWhole: true, missing: 0, gone: 0, total: 0 });
      if (isQuiet) expect(tears).toBe(0);
    });
  },
);

/**
 * Repeats count as faults too: a, b, b, x listed against a, b, c gives missing 1 for c, gone 1 for
 * x and one repeat, so the total is 3.
 */
function faultsOf(listed: string[], there: string[]) {
  const [ids, keys] = [new Set(listed), new Set(there)];
  const missing = there.filter((key) => !ids.has(key)).length;
  const gone = listed.filter((id) => !keys.has(id)).length;
  const twice = listed.length - ids.size;
  return { missing, gone, total: missing + gone + twice };
}

/** The hand of the other machine is quicker than every answer. */
function beforeEachPage(listing: Shown['listing'], act: (place: PagePlace) => void): void {
  const source = listing['source'];
  // Acts first and asks afterwards, so the answer already reflects the alteration, while the place
  // was worked out before it.
  const request: typeof source.request = (holder, place) => {
    act(place);
    return source.request(holder, place);
  };
  Object.assign(listing, { source: { ...source, request } });
}

function resize(kind: Kind, random: Random): void {
  // The cube favours short lists: a random 0.5 gives 150 + floor(1050 * 0.125) = 281 items, and
  // the largest size is 1199.
  const size = FEWEST + Math.floor((MOST - FEWEST) * random() ** 3);
  service.store.transaction(() => {
    const keys = kind.keys();
    // Surplus items leave through the first deed, which is why that one has to take an item out.
    for (const key of keys.slice(size)) kind.deeds[0]!(key, 0);
    for (let count = keys.length; count < size; count += 1) kind.add(random());
  });
}

/**
 * Makes one to three alterations in a single transaction. A deed needs an item to act on, which
 * `resize` provides for at the start of a walk.
 */
function change(kind: Kind, random: Random): void {
  service.store.transaction(() => {
    const keys = kind.keys();
    for (let count = 1 + Math.floor(3 * random()); count > 0; count -= 1) {
      const [near, any] = [random() / 1e6, random()];
      // The front, the end or anywhere, equally likely; the first two lie within a millionth of 0
      // or 1.
      const place = [near, 1 - near, any][Math.floor(3 * random())]!;
      // Taken out of the array so that no item is chosen twice in one transaction.
      const [key] = keys.splice(Math.floor(keys.length * random()), 1);
      // Half of the numbers drawn lie past the last deed and mean an addition: with three deeds, 0
      // to 2 pick one and 3 to 5 add an item.
      const deed = kind.deeds[Math.floor(2 * kind.deeds.length * random())];
      if (deed) deed(key!, place);
      else kind.add(place);
    }
  });
}
