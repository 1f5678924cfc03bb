import { hash, randomBytes } from 'node:crypto';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { commandNumbers, type CommandName, type ExtReqHead } from '@protocol';
import { addGroup } from '../groups/testing';
import { createSafebox } from '../safebox/testing';
import { archive, picture } from '../seed/contents';
import { TeamLevel } from '../store/teams';
import { addTeam, type TestTeam } from '../teams/testing';
import { browserCookie, post, startTestService, type TestService, type TestUser } from '../testing';
import {
  askBy,
  commandsThatTell,
  openPage,
  pagesThatTell,
  silentCommands,
  silentPages,
  type Exchange,
  type Known,
  type Person,
  type PlaceName,
} from './testing';

interface Place {
  known: Known;
  head?: ExtReqHead;
}

const allCommands = Object.keys(commandNumbers) as CommandName[];
const tellingCommands = Object.values(commandsThatTell).flat();
const password = 'opensesame';
const film = randomBytes(4000);
let photo: Buffer;
/** Of an item. */
let traces: RegExp[];
/** A way to one. */
const address =
  /key=[\w-]+\.[\w-]+|\/(package\?key=|thumb\/|inbox\/)\w+|\/s\/[\da-f]{32}|"trans_key":"\w/g;
let service: TestService;
let owner: TestUser;
let team: TestTeam;
/** A folder of the team in which the one with the items lies. */
let plans: string;
let places: Record<PlaceName, Place>;
/** What the owner alone knows. */
let secrets: Known;

beforeAll(async () => {
  service = await startTestService();
  owner = await service.addUser('owner');
  const small = await picture('png', 64, 48, ['#93c5fd', '#d8b4fe']);
  photo = Buffer.concat([small, Buffer.alloc(54321 - small.length)]);
  traces = [
    /secret/g,
    new RegExp(hash('sha1', photo), 'g'),
    /(?<!\d)54321(?!\d)|53\.05 KB/g,
    /"(total_file_size":[1-9]|file_exist":true)/g,
    /\x89PNG/g,
  ];
  team = addTeam(service, 'design', owner);
  plans = team.addFolder('plans');
  const group = await addGroup(service, 'trip', owner);
  const { top, safe_token } = await createSafebox(owner, 'open');
  const ofGroup = { share_root_dir_uin: owner.tickets.uin, share_root_dir_key: group.key };
  places = {
    drive: { known: await fill('drive', owner.mainFolder) },
    team: { known: await fill('team', plans, team.head), head: team.head },
    group: { known: { ...(await fill('group', group.key)), ...ofGroup } },
    safebox: { known: { ...(await fill('safebox', top)), safe_token, location: 1 } },
  };
  await leaveTracks();
});
afterAll(() => service.remove());

/** A folder of the owner with files and a deleted one. Answers what somebody may have heard of them. */
async function fill(name: PlaceName, top: string, head?: ExtReqHead): Promise<Known> {
  const { folders } = service.store;
  const folder = folders.add(folders.byKey(top)!, `secret ${name}`, owner.tickets.uin).key;
  const upload = async (filename: string, content: Buffer) => {
    const file = { file_sha: hash('sha1', content), file_size: content.length };
    const file_data = content.toString('base64');
    const request = { pdir_key: folder, filename, ...file, file_data };
    return (await owner.command('DiskFileUpload', request, head)).file_id!;
  };
  const file = await upload('secret.png', photo);
  const packed = await upload('secret.zip', await archive({ 'secret.txt': Buffer.from('x') }));
  // Nobody else is given its key.
  traces.push(new RegExp(await upload('secret.mp4', film), 'g'));
  const deleted = await upload('secret draft.png', photo);
  const file_list = [{ file_id: deleted }];
  if (name !== 'safebox') await owner.command('DiskDirFileBatchDelete', { file_list }, head);
  return {
    ...keysOf(folder),
    ...{ file_id: file, packed, recycle_file_id: deleted, FILE: file },
    ...{ file_sha: hash('sha1', photo), file_size: photo.length },
    ...{ filename: 'guess.png', dir_name: 'guess', keyword: 'ecre' },
    ...{ lib_id: 2, count: 100, get_all: true, get_abstract_url: true },
  };
}

/** The owner has used the items in every way. */
async function leaveTracks(): Promise<void> {
  const { known } = places.drive;
  const items = { dir_list: [{ dir_key: String(known.dir_key) }] };
  const file_list = [{ file_id: String(known.file_id) }];
  const { share_key } = await owner.command('ZyvoShareAddV2', items);
  await owner.command('ZyvoSharePwdCreate', { share_key, share_pwd: 'k7x2mq' });
  for (const place of Object.values(places)) Object.assign(place.known, linkOf(share_key!));

  const item_htmltext = { note_html_content: 'secret' };
  const [note_id, deleted] = await Promise.all(
    ['secret note', 'secret draft'].map(
      async (note_title) =>
        (await owner.command('NoteAdd', { note_title, item_htmltext })).note_id!,
    ),
  );
  await owner.command('NoteDelete', { note_ids: [deleted] });
  const [{ day_feed_id, feed_items }] = (await owner.command('GetRecentFeedDayList', {}))
    .feed_list!;
  Object.assign(known, { note_id, day_feed_id, feed_id: feed_items![0].feed_id });
  const { record_list } = await owner.command('ZyvoPageGetRecordList', {}, team.head);
  places.team.known.record_id = record_list![0].record_id;

  const { inbox_key: INBOX } = await owner.command('ZyvoInboxAdd', { dir_item: items.dir_list[0] });
  const [picture] = (await owner.command('DiskFileBatchQuery', { file_list })).file_list!;
  secrets = {
    ...(await addressesFor(owner, known)),
    INBOX,
    PICTURE: picture.ext_info!.thumb_url!.split('/').at(-1),
    UPLOAD: await uploadInBlocks(),
    OWNER: owner.tickets.uin,
  };
  const appeal = new URLSearchParams({ filename: 'secret.png', reason: 'mine' });
  const headers = { cookie: await browserCookie(service, owner) };
  await fetch(`${service.address}/appeal`, { method: 'POST', headers, body: appeal });
  await owner.command('PwdAdd', { pwd_md5: hash('md5', password) });
}

const linkOf = (key: string): Known => ({
  ...{ share_key: key, trans_key: key, share_key_list: key, LINK: key },
});

const keysOf = (key: string): Known => ({
  ...{ dir_key: key, pdir_key: key, dir_key_list: key, 'dir_list bytes': key, FOLDER: key },
});

async function addressesFor(user: TestUser, { file_id, packed, dir_key }: Known): Promise<Known> {
  const file_list = [file_id, packed].map((id) => ({ file_id: String(id) }));
  const answer = await user.command('DiskFileBatchDownload', { file_list });
  const [ADDRESS, ARCHIVE] = answer.file_list!.map(keyIn);
  return { ADDRESS, ARCHIVE, PACKAGE: await packageOf(user, String(dir_key)) };
}

async function packageOf(user: TestUser, dir_key: string): Promise<string> {
  const pdir_list = [{ dir_list: [{ dir_key }] }];
  return keyIn(await user.command('DiskFilePackageDownload', { pdir_list }));
}

const keyIn = ({ download_url }: { download_url?: string }) =>
  new URL(download_url!).searchParams.get('key')!;

async function uploadInBlocks(): Promise<string> {
  const content = randomBytes(10);
  const file = { pdir_key: owner.mainFolder, filename: 'secret.bin', file_size: 10 };
  const file_sha = hash('sha1', content);
  const { check_key } = await owner.command('DiskFileUpload', { ...file, file_sha });
  const address = `${service.address}/upload?check_key=${check_key}&uin=${owner.tickets.uin}`;
  await post(address, content, {});
  return check_key!;
}

async function online(user: TestUser): Promise<Person> {
  const { cookie_name, cookie_value } = await user.command('DiskFilePackageDownload', {});
  const session = await browserCookie(service, user);
  return { user, cookie: `${session}; ${cookie_name}=${cookie_value}` };
}

/** Whether there is more of the items in the answer than the asker has put into the question. */
function tells({ sent, answer }: Exchange, of = [...traces, address]): boolean {
  return of.some((trace) => (answer.match(trace) ?? []).some((found) => !sent.includes(found)));
}

/** The roads by which somebody learns something. */
async function roadsThatTell(
  person: Person,
  own: Known,
  named: Partial<typeof places> = places,
  of?: RegExp[],
): Promise<string[]> {
  const found = new Set<string>();
  for (const { known, head } of Object.values(named)) {
    const all = { ...known, ...own };
    // What one command has copied, another would show.
    for (const name of [...allCommands, ...tellingCommands]) {
      if (tells(await askBy(name, service, person, all, head), of)) found.add(name);
    }
    for (const line of Object.values(pagesThatTell)) {
      if (tells(await openPage(line, service, person, all), of)) found.add(line);
    }
  }
  return [...found];
}

it('has a line for every road', () => {
  expect([...tellingCommands, ...silentCommands].sort()).toEqual(allCommands.sort());
  expect([...Object.keys(pagesThatTell), ...silentPages].sort()).toEqual(service.roads.toSorted());
});

it('tells a stranger nothing who knows every key', async () => {
  const stranger = await service.addUser('stranger');
  const own = {
    ...secrets,
    dst_pdir_key: stranger.mainFolder,
    INBOX: 'x',
    PICTURE: 'x',
    UPLOAD: 'x',
  };
  expect(await roadsThatTell(await online(stranger), own)).toEqual([]);
  expect(await roadsThatTell({ cookie: '' }, own)).toEqual([]);
});

it('tells a member nothing of a folder that is hidden from them, nor by the one in which it lies', async () => {
  const member = await service.addUser('member');
  const { teams, teamLevels, folders } = service.store;
  const { uin } = member.tickets;
  teams.join(team.uin, uin);
  const holder = { member: teams.member(team.uin, uin)!.id };
  teamLevels.set(folders.byKey(plans)!, holder, TeamLevel.edit);
  const { known } = places.team;
  const earlier = await addressesFor(member, known);
  teamLevels.set(folders.byKey(String(known.dir_key))!, holder, 0);
  const raised = { member_uin_list: uin, user_uin: uin, auth_level: TeamLevel.edit, op_type: 1 };
  const own = { ...raised, dst_pdir_key: member.mainFolder };
  const person = await online(member);
  const inTeam = { team: places.team };
  expect(await roadsThatTell(person, { ...own, ...earlier }, inTeam)).toEqual([]);

  const above = { ...own, ...keysOf(plans), PACKAGE: await packageOf(member, plans) };
  expect(await roadsThatTell(person, above, inTeam, traces)).toEqual([]);
});

it('tells a browser nothing before the independent password', async () => {
  const browser = { cookie: await browserCookie(service, owner) };
  expect(await roadsThatTell(browser, {}, { drive: places.drive })).toEqual([]);
});

it('gives no content to a guest whose link only shows it, by whatever key they come by', async () => {
  const guest = await service.addUser('guest');
  const person = await online(guest);
  const dir_list = [{ dir_key: String(places.drive.known.dir_key) }];
  const onlyShown = { dir_list, zyvo_share_auth_info: { auth_level: 50 } };
  const { share_key } = await owner.command('ZyvoShareAddV2', onlyShown);
  const own = { ...linkOf(share_key!), dst_pdir_key: guest.mainFolder };
  const known = { ...places.drive.known, ...own };
  const contents = [photo, film].map((content) => content.toString('latin1'));
  const givers: string[] = [];
  const keys = new Set<string>();
  const look = ({ answer }: Exchange, road: string) => {
    if (contents.some((content) => answer.includes(content))) givers.push(road);
    for (const [, key] of answer.matchAll(/(?:key=|\/thumb\/)([\w-]+\.[\w-]+)/g)) keys.add(key);
  };
  const wishes = ['dir=FOLDER', 'view=FILE', 'view=FILE&content', 'download=FILE', 'download'];
  const pages = [...Object.values(pagesThatTell), ...wishes.map((wish) => `GET /s/LINK?${wish}`)];
  for (const name of allCommands) look(await askBy(name, service, person, known), name);
  for (const line of pages) look(await openPage(line, service, person, known), line);
  expect(keys.size).toBeGreaterThan(1);
  for (const key of keys) {
    for (const line of pages.filter((each) => /ADDRESS|PICTURE/.test(each))) {
      const found = { ...known, ADDRESS: key, PICTURE: key };
      look(await openPage(line, service, person, found), line);
    }
  }
  expect(givers).toEqual([]);
});

it('tells its owner, by each of these roads', async () => {
  const [{ cookie }, unlocked] = [await online(owner), await unlock()];
  const person = { user: owner, cookie: `${cookie}; ${unlocked}` };
  const isTold = (ask: () => Promise<Exchange>, road: string) =>
    expect
      .poll(async () => tells(await ask()), { message: `${road} names no item: a silent one?` })
      .toBe(true);
  for (const [place, names] of Object.entries(commandsThatTell)) {
    const { known, head } = places[place as PlaceName];
    for (const name of names) await isTold(() => askBy(name, service, person, known, head), name);
  }
  for (const [road, line] of Object.entries(pagesThatTell)) {
    await isTold(
      () => openPage(line, service, person, { ...places.drive.known, ...secrets }),
      road,
    );
  }
});

async function unlock(): Promise<string> {
  const headers = { cookie: await browserCookie(service, owner) };
  const body = new URLSearchParams({ independent: password });
  const options = { method: 'POST', redirect: 'manual', headers, body } as const;
  const answer = await fetch(`${service.address}/disk`, options);
  return answer.headers.get('set-cookie')!.split(';')[0];
}
