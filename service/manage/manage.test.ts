/*
 * Gives orders through `manage` to a running test service and looks at the outcome as a client
 * would, by commands and web requests. Every test starts with a fresh service, the user mira and
 * one file of 2048 bytes. Time stands still unless a test moves `time`, which the service reads as
 * its clock. Several tests first shrink the space to 1KB, because cleanup and frozen are refused
 * for an account that is not over its space.
 */
import { hash } from 'node:crypto';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { resultCodes } from '@protocol';
import { browserCookie, startTestService, type TestService, type TestUser } from '../testing';
import { addTeam } from '../teams/testing';
import { manage } from './index';

const DAY = 24 * 60 * 60 * 1000;
let time: number;
let service: TestService;
let user: TestUser;
let fileId: string;

beforeEach(async () => {
  time = Date.now();
  // The closure reads `time` at each call, so a test can let days pass by adding to the variable.
  service = await startTestService({ now: () => time });
  onTestFinished(() => service.remove());
  user = await service.addUser('mira');
  fileId = service.addFile(user.mainFolder, 'film.bin', Buffer.alloc(2048)).key;
});

/**
 * Splits at every space, so no single word given here can contain one; quotes are not understood.
 */
const order = (words: string) => manage(service.store, words.split(' '));
const state = async () =>
  (await user.command('DiskUserInfoGet', { is_get_clean_info: true })).space_clean_info;
const notices = async (who = user) => (await who.command('ZyvoActGetNotion', {})).notion!;
const download = () => user.command('DiskFileBatchDownload', { file_list: [{ file_id: fileId }] });

it('freezes an account when its days are over, grants one delay, and frees it with more space', async () => {
  await order('space mira 1KB');
  // Allowed because 2048 bytes are used of 1024.
  await order('state mira cleanup 2');
  expect(await state()).toMatchObject({ user_status: 1, left_cleaning_days: 2 });

  // Exactly the two days granted, so the state must change at the end of the last day and not
  // after it.
  time += 2 * DAY;
  expect(await state()).toMatchObject({ user_status: 2 });
  await expect(download()).rejects.toMatchObject({ ret: resultCodes.accountRestricted });
  const askForDelay = async () => {
    const headers = { cookie: await browserCookie(service, user) };
    await fetch(`${service.address}/vip_frozen`, { method: 'POST', headers, body: 'delay' });
  };
  await askForDelay();
  expect(await state()).toMatchObject({ user_status: 1, left_cleaning_days: 7 });

  time += 7 * DAY;
  // The new sign-in replaces `user`, so the cookie for the next request is made from it.
  user = await service.signInUser('mira');
  await askForDelay();
  // The second request changes nothing: the one delay has been used.
  expect(await state()).toMatchObject({ user_status: 2 });
  await order('space mira 1MB');
  await download();
  // More space has ended the frozen state, and shrinking it again must not bring that back.
  // `setSpace` stores the normal state before the new size for this reason.
  expect(await order('space mira 1KB')).toMatch(/normal$/);
});

it('ends the addresses that a frozen account was given before', async () => {
  const [item] = (await download()).file_list!;
  const headers = { cookie: `${item.cookie_name}=${item.cookie_value}` };
  // Shows that the address works before the freeze, so the 403 below can come from nothing else.
  expect((await fetch(item.download_url!, { headers })).status).toBe(200);
  await order('space mira 1KB');
  await order('state mira frozen');
  expect((await fetch(item.download_url!, { headers })).status).toBe(403);
});

it('lets a frozen account work in its teams, and nowhere by naming one', async () => {
  // `own` is a team that mira made, `strange` one that the other user made. The `head` of each
  // goes along with a command to name the team it is meant for.
  const [own, strange] = [user, await service.addUser('other')].map((creator) =>
    addTeam(service, 'team', creator),
  );
  await order('space mira 1KB');
  await order('state mira frozen');
  const refused = { ret: resultCodes.accountRestricted };
  const create = (dir_name: string, pdir_key: string, { head } = own) =>
    user.command('DiskDirCreate', { pdir_key, dir_name }, head);
  // Making a folder in the own team still works, while the same command aimed at mira's main
  // folder is refused although it names the team.
  await create('plans', own.top);
  await expect(create('more', user.mainFolder)).rejects.toMatchObject(refused);
  const remove = { file_list: [{ file_id: fileId }] };
  await expect(user.command('DiskDirFileBatchDelete', remove, strange.head)).rejects.toMatchObject(
    refused,
  );
  const rename = { file_id: fileId, filename: 'new.bin' };
  // The file lies in mira's own drive, so naming a team she belongs to must not open it either.
  await expect(user.command('DiskFileRename', rename, own.head)).rejects.toMatchObject(refused);
  for (const name of ['NoteGroupList', 'GetRecentFeedDayList', 'LibNewPageListGet'] as const) {
    await expect(user.command(name, {}, own.head)).rejects.toMatchObject(refused);
  }
});

it('takes a forgotten independent password away, with all that it has opened', async () => {
  const pwd_md5 = hash('md5', 'opensesame');
  await user.command('PwdAdd', { pwd_md5 });
  const { pwd_token } = await user.command('PwdVerify', { pwd_md5, is_get_pwd_token: true });
  await order('password mira off');
  // The password is gone for the client, not just in the store.
  expect(await user.command('DiskUserInfoGet', {})).toMatchObject({ is_pwd_open: false });
  // A new password is set before the look at the old token, so the token must have ended itself
  // and not merely lack a password to belong to.
  await user.command('PwdAdd', { pwd_md5: hash('md5', 'openbarley') });
  expect(service.store.tickets.find('independent password', pwd_token!)).toBeUndefined();
});

it('resets one account with its folders and recycle bin, and no other', async () => {
  const { store } = service;
  const other = await service.addUser('other');
  service.addFile(other.mainFolder, 'own.txt', 7);
  const folder = store.folders.add(store.folders.byKey(user.mainFolder)!, 'deep');
  service.addFile(folder.key, 'inner.txt');
  // Puts one file into the recycle bin beforehand, so the reset has to clear a nested folder, a
  // loose file and the bin.
  store.recycleBin.putFile(service.addFile(folder.key, 'deleted.txt'), DAY);
  expect(await order('state mira reset delete-all-files')).toMatch(/: 0 B of .*; reset$/);
  // The other account keeps its 7 bytes and its normal state.
  expect(await order('account other')).toMatch(/: 7 B of .*; normal$/);
});

// The rows fail at two places: most in the function that reads the words, those with "no use for"
// in the check on leftover words. Neither may have written anything by then.
it.each([
  ['state mira reset', 'delete-all-files'],
  ['state mira frozen', 'not over its space'],
  ['state mira cleanup soon', 'number of days'],
  ['space mira much', 'Expected a size'],
  ['space nobody 1GB', 'no account'],
  ['password mira', 'add: off'],
  ['promotion link javascript:alert(1) text', 'web address'],
  ['promotion box https://news.test notes.html', 'Expected a picture'],
  ['films often', 'saved or played'],
  ['warning 空间已满', 'a title and a text'],
  ['space mira 2 GB', 'no use for "GB"'],
  ['state mira normal 30', 'no use for "30"'],
  ['promotion link off now', 'no use for "now"'],
  ['warning off now', 'no use for "now"'],
  ['warning 空间已满 还有$LINK$ 请清理', 'no use for "请清理"'],
])('refuses "%s" and changes nothing', async (words, reason) => {
  // Compares the whole description, so a changed size, use or state would show. It doesn't cover
  // notices, promotions or settings.
  const before = await order('account mira');
  await expect(order(words)).rejects.toThrow(reason);
  expect(await order('account mira')).toBe(before);
});

it('gives each user a notice until they have read it', async () => {
  const other = await service.addUser('other');
  expect((await notices()).popup?.need_popup).toBe(false);
  await order('notice bar 维护');
  await order('notice popup <b>新版本 更快了');
  // Read before the page is opened, because opening it counts as having read the popup.
  const { yellow_bar: bar, popup } = await notices();
  const page = await fetch(popup!.popup_url!, {
    headers: { cookie: await browserCookie(service, user) },
  });
  // The title holds markup, which must not reach the page as a tag.
  expect(await page.text()).not.toContain('<b>');
  await user.command('ZyvoActCloseYellowBar', { act_id: bar!.act_id });

  expect(await notices()).toEqual({ popup: { need_popup: false } });
  // Reading is remembered for each user: the other one still gets the same bar and popup.
  expect(await notices(other)).toEqual({ yellow_bar: bar, popup });
});

it('has no promotions until one is set, and none after its end', async () => {
  const ask = async (path: string, method = 'GET') =>
    (await fetch(service.address + path, { method })).json();
  const board = (id: number) => ask(`/fcg-bin/fcg_get_strategy?board_id=${id}`);
  const empty = { code: 0, data: { count: 0 } };
  // Both boards must answer in the form of an empty list before anything is set, not with an
  // error.
  expect([await board(2424), await board(2769)]).toEqual([empty, empty]);
  expect(await ask('/promly/GetAds', 'POST')).toMatchObject({ mapAds: { 409: { lst: [] } } });
  await order('promotion link https://news.test 新版本');
  expect(await board(2424)).toMatchObject({ data: { count: 1 } });
  await order('promotion link off');
  expect(await board(2424)).toEqual(empty);
});

it('tells all clients what to do with shared films, and how to warn', async () => {
  const usual = await user.command('DiskConfigGet', {});
  const settings = async () => {
    const { key_value_info } = await user.command('DiskConfigGet', {});
    // What the orders add stands behind the usual items, so cutting off as many as there were at
    // first leaves the additions.
    return key_value_info!.items!.slice(usual.key_value_info!.items!.length);
  };
  await order('films saved');
  expect(await settings()).toEqual([{ key: 'VideoJumpSaveShare', value: '1' }]);
  await order('films played');
  await order('warning 空间已满 还有$LINK$');
  // Just the warning may be left here, since "films played" has removed the setting made before.
  const [{ value }] = await settings();
  expect(JSON.parse(value!)).toEqual({ title: '空间已满', warningText: '还有$LINK$' });
  await order('warning off');
  // With both settings taken back, the answer equals the first one in full.
  expect(await user.command('DiskConfigGet', {})).toEqual(usual);
});
