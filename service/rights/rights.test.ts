import { createHash } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { resultCodes, type CommandMessages, type CommandName } from '@protocol';
import type { ServiceCore, ServicePart } from '../part';
import type { Space } from '../store/spaces';
import { CommandError, post, startTestService, type TestService, type TestUser } from '../testing';
import { COOKIE_NAME } from '../transfer/accessKeys';

const content = Buffer.from('secret bytes');
const sha1 = (bytes: Buffer) => createHash('sha1').update(bytes).digest('hex');

let service: TestService;
let core: ServiceCore;
let owner: TestUser;
let member: TestUser;
let isUnlocked: boolean;
let members: Set<number>;

/** A vault opens to its owner's token and takes things in without one; a club opens to its members. */
function startSpaces(started: ServiceCore): ServicePart[] {
  core = started;
  core.rights.define('vault', {
    allows: ({ caller: { uin, proof }, need, space }) =>
      uin === space.owner &&
      (need === 'add' ||
        (isUnlocked && (proof.safeToken === 'token' || proof.wasAllowed === true))),
    refusalCode: ({ caller, space }) =>
      caller.uin === space.owner ? resultCodes.safeTokenEnded : undefined,
  });
  core.rights.define('club', {
    allows: ({ caller, item }) => members.has(caller.uin) && item.name !== 'secret of the board',
  });
  return [];
}

beforeEach(async () => {
  service = await startTestService({ moreParts: startSpaces });
  owner = await service.addUser('owner');
  member = await service.addUser('member');
  isUnlocked = true;
  members = new Set([owner.tickets.uin, member.tickets.uin]);
});
afterEach(() => service.remove());

function addSpace(kind: string, totalSpace?: number): Space & { top: string } {
  const space = service.store.spaces.add(kind, owner.tickets.uin, kind, totalSpace);
  return { ...space, top: service.store.folders.byId(space.top_folder)!.key };
}

const statusOf = async (address: string | undefined, user = member) => {
  const cookie = `${COOKIE_NAME}=${core.keys.cookieOf(user.tickets.uin)}`;
  const response = await fetch(address!, { headers: { cookie } });
  await response.arrayBuffer();
  return response.status;
};

function announce(user: TestUser, pdir_key: string, filename: string, bytes: Buffer) {
  const request = { pdir_key, filename, file_size: bytes.length, file_sha: sha1(bytes) };
  return user.command('DiskFileUpload', request);
}

async function send(user: TestUser, checkKey: string | undefined, bytes: Buffer): Promise<number> {
  const address = `${service.address}/upload?check_key=${checkKey}&uin=${user.tickets.uin}`;
  const { body } = await post(address, bytes, {});
  return (JSON.parse(body.toString()) as { retcode: number }).retcode;
}

/** Everything that the user's ordinary commands say about the items. */
async function askAbout(user: TestUser, top: string, dir_key: string, file_id: string) {
  const items = { dir_list: [{ dir_key }], file_list: [{ file_id }] };
  const requests: { [Name in CommandName]?: CommandMessages[Name]['request'] } = {
    DiskDirBatchList: { dir_list: [{ dir_key: top }, { dir_key }] },
    DiskFileBatchQuery: items,
    LibDirPathGet: { dir_key },
    DiskFileBatchDownload: items,
    DiskFilePackageDownload: { pdir_list: [items] },
    DiskFileDocDownloadAbs: { file_id },
    DiskFileCloudPlay: { file_id },
    DiskDirFileBatchCopy: { ...items, dst_pdir_key: user.mainFolder },
    DiskDirFileBatchMove: { ...items, dst_pdir_key: user.mainFolder },
    DiskFileRename: { file_id, filename: 'renamed' },
    DiskDirFileBatchDelete: items,
    DiskRecycleList: {},
    GetRecentFeedDayList: {},
    FileSearchbyKeyWord: { keyword: 'secret' },
    LibNewPageListGet: { lib_id: 2 },
    LibGetPicGroup: {},
  };
  const answers = [];
  for (const [name, request] of Object.entries(requests)) {
    const answer = await user.command(name as CommandName, request as never).catch((error) => {
      if (!(error instanceof CommandError) || error.ret === resultCodes.serviceFault) throw error;
    });
    answers.push(answer);
  }
  return JSON.stringify(answers);
}

it('gives nothing of a space with a token rule to ordinary commands', async () => {
  const { top } = addSpace('vault');
  const folder = await owner.command('DiskDirCreate', { pdir_key: top, dir_name: 'secret' });
  const { check_key } = await announce(owner, folder.dir_key!, 'secret.jpg', content);
  expect(await send(owner, check_key, content)).toBe(resultCodes.done);
  const { files, folders } = service.store;
  const file = files.inFolder(folders.byKey(folder.dir_key!)!.id, 'secret.jpg')!;

  expect(await askAbout(owner, top, folder.dir_key!, file.key)).not.toMatch(/secret|key=|thumb/);
  expect(files.byKey(file.key)).toEqual(file);
  await expect(owner.command('DiskFileCloudPlay', { file_id: file.key })).rejects.toMatchObject({
    ret: resultCodes.safeTokenEnded,
  });
  expect(await statusOf(`${service.address}/thumb/${file.thumb_key}`)).toBe(404);
  expect(await announce(owner, owner.mainFolder, 'by digest', content)).toMatchObject({
    file_exist: false,
  });
});

it('shows pictures of such a space while it is open, and lets no browser keep them', async () => {
  const file = service.addFile(addSpace('vault').top, 'secret.jpg', content);
  const caller = { uin: owner.tickets.uin, session: '', proof: { safeToken: 'token' } };
  const address = `${service.address}/thumb/${core.keys.create(caller, file, Number.MAX_SAFE_INTEGER, true)}`;
  const response = await fetch(address);
  expect(await response.text()).toBe(content.toString());
  expect(response.headers.get('cache-control')).toBe('no-store');
  isUnlocked = false;
  expect(await statusOf(address)).toBe(404);
});

it('keeps a kind of space that has no rule closed, even to its owner', async () => {
  const { top } = addSpace('unheard of');
  const file = service.addFile(top, 'secret.jpg');
  expect(await askAbout(owner, top, top, file.key)).not.toMatch(/secret|key=/);
  await expect(announce(owner, top, 'new', content)).rejects.toMatchObject({
    ret: resultCodes.folderGone,
  });
});

it('ends addresses and uploads with the membership', async () => {
  const { top } = addSpace('club');
  const file_id = service.addFile(top, 'secret.jpg', content).key;
  const file_list = [{ file_id }];
  const download = async (download_type: number) =>
    (await member.command('DiskFileBatchDownload', { file_list, download_type })).file_list![0];
  const addresses = [
    (await member.command('DiskFileBatchQuery', { file_list })).file_list![0].ext_info!.thumb_url,
    (await download(0)).download_url,
    (await download(16)).download_url,
    (await member.command('DiskFileDocDownloadAbs', { file_id })).download_url,
    (await member.command('DiskFileCloudPlay', { file_id })).origin_video_play_info!.download_url,
  ];
  const statuses = () => Promise.all(addresses.map((address) => statusOf(address)));
  const archive = await member.command('DiskFilePackageDownload', { pdir_list: [{ file_list }] });
  const packed = async () => {
    const cookie = `${archive.cookie_name}=${archive.cookie_value}`;
    return (await fetch(archive.download_url!, { headers: { cookie } })).text();
  };
  const late = Buffer.from('late');
  const { check_key } = await announce(member, top, 'late.txt', late);
  expect(await statuses()).toEqual([200, 200, 200, 200, 200]);
  expect(await packed()).toContain('secret');
  expect(await statusOf(addresses[1]!.replace('/download?key=', '/thumb/'))).toBe(404);

  members.delete(member.tickets.uin);
  expect(await statuses()).toEqual([404, 403, 403, 403, 403]);
  expect(await packed()).not.toContain('secret');
  expect(await send(member, check_key, late)).toBe(resultCodes.folderGone);
  expect(await member.command('GetRecentFeedDayList', {})).not.toHaveProperty('feed_list.0');
});

it('ends a download address when its file is deleted', async () => {
  const file_list = [{ file_id: service.addFile(member.mainFolder, 'a.txt', content).key }];
  const [item] = (await member.command('DiskFileBatchDownload', { file_list })).file_list!;
  await member.command('DiskDirFileBatchDelete', { file_list });
  expect(await statusOf(item.download_url)).toBe(403);
});

it("charges the target's space: its owner's quota, or its own", async () => {
  const file_list = [{ file_id: service.addFile(member.mainFolder, 'a.txt', 600).key }];
  const copyTo = (dst_pdir_key: string) =>
    member.command('DiskDirFileBatchCopy', { file_list, dst_pdir_key });
  const usedBy = async (user: TestUser) => (await user.command('DiskUserInfoGet', {})).used_space;
  service.store.database
    .prepare('UPDATE accounts SET total_space = 1000 WHERE uin = ?')
    .run(owner.tickets.uin);
  const { ownerSpaceFull, teamSpaceFull } = resultCodes;
  for (const [{ top }, ret] of [
    [addSpace('club'), ownerSpaceFull],
    [addSpace('club', 1000), teamSpaceFull],
  ] as const) {
    await copyTo(top);
    await expect(copyTo(top)).rejects.toMatchObject({ ret });
  }
  expect([await usedBy(owner), await usedBy(member)]).toEqual([600, 600]);
});
