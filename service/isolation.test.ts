/*
 * Runs a long table of commands as a user who holds keys of another account, of a group they have
 * left and of a team they were taken out of, and demands that nothing leaks or changes. The setup
 * fills the shared variables once and puts the word secret into the names that must stay hidden.
 * The rows then run on the same service, between two snapshots taken by the owner, so damage done
 * by one row stays for those after it. A second table fetches the link pages without signing in
 * and looks for the same word.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { CommandMessages, CommandName } from '@protocol';
import { addGroup, type TestGroup } from './groups/testing';
import { addTeam, type TestTeam } from './teams/testing';
import { CommandError, startTestService, type TestService, type TestUser } from './testing';

/** Two accounts: one knows every key of the other, and tries them all. */
let service: TestService;
let owner: TestUser;
/**
 * Has no files or folders of their own, so the test can demand zero counts for them after an
 * attempt.
 */
let stranger: TestUser;
/**
 * Two keys stay in place and two lie in the recycle bin, which has commands of its own.
 */
let keys: { folder: string; file: string; recycledFolder: string; recycledFile: string };
/** The stranger was a member once. */
let group: TestGroup;
/**
 * A subfolder that the stranger made while still a member, and a file put straight into the group.
 */
let inGroup: { dir_key: string; file_id: string };
/** Of this one, too. */
let team: TestTeam;
/**
 * A team folder on which the stranger was entered by name, and a file within it.
 */
let inTeam: { dir_key: string; file_id: string };
let inboxKey: string;

/** The owner's links: one that the stranger was given, and one whose password they lack. */
let links: { given: string; locked: string };

// The order matters: the stranger creates a subfolder while still a member and leaves afterwards,
// and folders have to exist before an inbox or a link can name them.
beforeAll(async () => {
  service = await startTestService();
  owner = await service.addUser('owner');
  stranger = await service.addUser('stranger');
  const make = async (dir_name: string) =>
    (await owner.command('DiskDirCreate', { pdir_key: owner.mainFolder, dir_name })).dir_key!;
  keys = {
    folder: await make('secret folder'),
    file: service.addFile(owner.mainFolder, 'secret.jpg').key,
    recycledFolder: await make('secret rubbish'),
    recycledFile: service.addFile(owner.mainFolder, 'secret draft.jpg').key,
  };
  // From here on these two are in the bin, while the other folder and file remain where they were.
  await owner.command('DiskDirFileBatchDelete', {
    dir_list: [{ dir_key: keys.recycledFolder }],
    file_list: [{ file_id: keys.recycledFile }],
  });

  group = await addGroup(service, 'secret group', owner, [stranger]);
  const made = { owner: group.owner, pdir_key: group.key, dir_name: 'secret of the stranger' };
  // The stranger is its maker, so the attempts also show that having created a folder gives no
  // claim to it after leaving.
  inGroup = {
    dir_key: (await stranger.command('ShareDirSubDirCreate', made)).dir_key!,
    file_id: service.addFile(group.key, 'secret of the group.jpg').key,
  };
  await stranger.command('ShareDirDirLeave', { dir_key: group.key, uin: stranger.tickets.uin });
  // The owner lists the group once and drops the result, so the listings compared later are never
  // the first one.
  await groupListing();

  team = addTeam(service, 'secret team', owner, [stranger]);
  // The stranger is entered on the folder itself besides being in the team, so removal from the
  // team has to end both.
  const teamFolder = team.addFolder('secret of the team', [[stranger, 30]]);
  inTeam = {
    dir_key: teamFolder,
    file_id: service.addFile(teamFolder, 'secret of the team.jpg').key,
  };
  const user_uin_list = [stranger.tickets.uin];
  // The team's head goes along as a third argument. The team snapshots and the second round of
  // each attempt send the same one.
  await owner.command('ZyvoTeamUserBatchDelete', { user_uin_list }, team.head);
  inboxKey = (await owner.command('ZyvoInboxAdd', { dir_item: { dir_key: keys.folder } }))
    .inbox_key!;

  // Without a file_list the link holds the folder alone.
  const share = async (dir_key: string | undefined, file_list?: { file_id: string }[]) =>
    (await owner.command('ZyvoShareAddV2', { dir_list: [{ dir_key }], file_list })).share_key!;
  // Its name lacks the word secret, because the stranger may rightly see it through the given
  // link. It lies inside the secret folder, so its parent and the file beside it show whether a
  // link reaches beyond what was shared.
  const open = await owner.command('DiskDirCreate', { pdir_key: keys.folder, dir_name: 'open' });
  service.addFile(keys.folder, 'secret neighbour.zip');
  const given = await share(open.dir_key);
  const locked = await share(keys.folder, [{ file_id: keys.file }]);
  // The password contains the word that the checks look for, so an answer that repeats it fails as
  // well.
  await owner.command('ZyvoSharePwdCreate', { share_key: locked, share_pwd: 'secret' });
  links = { given, locked };
});
afterAll(() => service.remove());

type Attempt<Name extends CommandName> = [Name, () => CommandMessages[Name]['request']];
/**
 * Ties the request to the type that belongs to the command's name, which a plain array would lose.
 * The request is a function because the table is built while the module loads, before beforeAll
 * has filled the keys; reading keys.folder at that point would throw.
 */
const attempt = <Name extends CommandName>(
  name: Name,
  request: () => CommandMessages[Name]['request'],
): Attempt<Name> => [name, request];

/**
 * Pairs the secret folder with the owner's main folder, so the top of the account is tried along
 * with something inside it.
 */
const items = () => ({
  dir_list: [{ dir_key: keys.folder }, { dir_key: owner.mainFolder }],
  file_list: [{ file_id: keys.file }],
});
/**
 * Gives the same key under both field names, so a command meets the owner's item whichever of the
 * two it reads.
 */
const recycled = () => ({
  dir_list: [{ dir_key: keys.recycledFolder, recycle_dir_key: keys.recycledFolder }],
  file_list: [{ file_id: keys.recycledFile, recycle_file_id: keys.recycledFile }],
});
/**
 * Covers the stranger's former subfolder, the group's own folder and a file, so one request tries
 * each kind of item.
 */
const groupItems = () => ({
  owner: group.owner,
  dir_list: [{ dir_key: inGroup.dir_key }, { dir_key: group.key }],
  file_list: [{ file_id: inGroup.file_id }],
});
/**
 * Serves listing, download, copying and deletion alike, and therefore carries a source and a
 * destination. Fields that a command doesn't know pass the type check because the object comes out
 * of a function; written directly into a typed request they would be rejected.
 */
const teamItems = () => ({
  pdir_key: inTeam.dir_key,
  dst_pdir_key: stranger.mainFolder,
  dir_list: [{ dir_key: inTeam.dir_key }, { dir_key: team.top }],
  file_list: [{ file_id: inTeam.file_id }],
});
/**
 * Names the stranger in each field, so the attempts try to bring the removed member back or raise
 * their level.
 */
const teamMembers = () => ({
  user_uin: stranger.tickets.uin,
  user_uin_list: [stranger.tickets.uin],
  member_uin_list: [stranger.tickets.uin],
});
/**
 * Has a folder name and a file name, to fit creating as well as uploading. The word intruder is
 * looked for in the answers.
 */
const intoGroup = () => ({
  owner: group.owner,
  pdir_key: group.key,
  dir_name: 'intruder',
  filename: 'intruder',
});

// Some commands occur several times because they are tried on the account, the group and the team
// in turn: the general disk commands must refuse group and team keys just as the special ones do.
// Requests without a key, such as the search for secret, check that listings leave out what
// belongs to others. The locked link is tried with no password and with a wrong one, and the given
// link with keys outside the shared folder. The flatMap at the end adds four attempts for each
// link, eight in all.
it.each([
  attempt('DiskDirBatchList', () => items()),
  attempt('DiskFileBatchQuery', () => items()),
  attempt('DiskDirQuery', () => ({ dir_key: keys.folder })),
  attempt('LibDirPathGet', () => ({ dir_key: keys.folder })),
  attempt('LibGetDirDetail', () => ({ dir_list: [keys.folder], get_all: true })),
  attempt('DiskDirCreate', () => ({ pdir_key: owner.mainFolder, dir_name: 'intruder' })),
  attempt('DiskDirAttrModify', () => ({ dir_key: keys.folder, dst_dir_name: 'intruder' })),
  attempt('DiskFileRename', () => ({ file_id: keys.file, filename: 'intruder' })),
  attempt('DiskDirFileBatchMove', () => ({ ...items(), dst_pdir_key: stranger.mainFolder })),
  attempt('DiskDirFileBatchCopy', () => ({ ...items(), dst_pdir_key: stranger.mainFolder })),
  attempt('DiskDirFileBatchDelete', () => items()),
  attempt('DiskFileBatchDownload', () => items()),
  attempt('DiskFilePackageDownload', () => ({ pdir_list: [items()], zip_filename: 'x' })),
  attempt('DiskFileDocDownloadAbs', () => ({ file_id: keys.file })),
  attempt('DiskFileCloudPlay', () => ({ file_id: keys.file, uin: owner.tickets.uin })),
  attempt('DiskFileUpload', () => ({ pdir_key: keys.folder, filename: 'intruder', file_size: 0 })),
  attempt('DiskRecycleDirFileClear', () => recycled()),
  attempt('DiskRecycleDirFileBatchRestore', () => recycled()),
  attempt('DiskRecycleDirFileBatchRestore', () => ({
    ...recycled(),
    dst_pdir_key: stranger.mainFolder,
  })),
  attempt('DiskRecycleList', () => ({ count: 100 })),
  attempt('LibNewPageListGet', () => ({ lib_id: 2 })),
  attempt('LibSetGroupCover', () => ({ group_id: 1, file_id: keys.file })),
  attempt('LibBatchMovePicToGroup', () => ({ dst_group_id: 1, items: [{ file_id: keys.file }] })),
  attempt('FileSearchbyKeyWord', () => ({ keyword: 'secret' })),
  attempt('GetRecentFeedDayList', () => ({})),
  attempt('PageGetRecentFeedDetail', () => ({ feed_id: 1 })),
  attempt('BatchDelRecentFeedItem', () => ({ feed_id_list: [1, 2, 3, 4] })),
  attempt('ShareDirDirList', () => ({})),
  attempt('ShareDirAllList', () => groupPage()),
  attempt('ShareDirDirModify', intoGroup),
  attempt('ShareDirDirDelete', groupItems),
  attempt('ShareDirDirLeave', () => ({ dir_key: group.key, uin: owner.tickets.uin })),
  attempt('ShareDirSubDirCreate', intoGroup),
  attempt('ShareDirFileUpload', intoGroup),
  attempt('ShareDirFileModify', () => ({
    ...inGroup,
    owner: group.owner,
    modify_type: 1,
    dst_filename: 'intruder',
  })),
  attempt('ShareDirDirFileBatchDelete', groupItems),
  attempt('ShareDirFileBatchDownload', groupItems),
  attempt('ShareDirFileAbs', () => ({ ...inGroup, owner: group.owner })),
  attempt('ShareDirPkgDownload', () => ({ owner: group.owner, pdir_list: [groupItems()] })),
  attempt('ShareDirDirFileCopyFromZyvo', () => ({ ...groupItems(), dst_pdir_key: group.key })),
  attempt('ShareDirDirFileCopyToZyvo', () => ({
    ...groupItems(),
    dst_pdir_key: stranger.mainFolder,
  })),
  attempt('ZyvoShareAddV2', () => ({ share_type: 1, dir_list: [{ dir_key: group.key }] })),
  attempt('DiskDirBatchList', groupItems),
  attempt('DiskFileBatchDownload', groupItems),
  attempt('DiskDirFileBatchDelete', groupItems),
  attempt('DiskDirFileBatchCopy', () => ({ ...groupItems(), dst_pdir_key: stranger.mainFolder })),
  attempt('DiskFileUpload', intoGroup),

  attempt('ZyvoTeamListGet', () => ({})),
  attempt('ZyvoTeamTeamDataGet', () => ({})),
  attempt('ZyvoTeamUserAndGroupGet', () => ({})),
  attempt('ZyvoTeamDirList', () => inTeam),
  attempt('ZyvoTeamDirUserList', () => inTeam),
  attempt('ZyvoTeamDirBasicInfoBatchGet', () => ({ dir_key_list: [inTeam.dir_key] })),
  attempt('ZyvoTeamFileBatchDownload', teamItems),
  attempt('ZyvoTeamFilePackageDownload', () => ({ pdir_list: [teamItems()] })),
  attempt('ZyvoTeamFileDocDownloadAbs', () => inTeam),
  attempt('ZyvoTeamDirCreate', () => ({ pdir_key: inTeam.dir_key, dir_name: 'intruder' })),
  attempt('ZyvoTeamFileRename', () => ({ ...inTeam, filename: 'intruder' })),
  attempt('ZyvoTeamDirAttrModify', () => ({ ...inTeam, dst_dir_name: 'intruder' })),
  attempt('ZyvoTeamDirFileBatchDeleteEx', teamItems),
  attempt('ZyvoTeamDirFileCopyFromZyvo', teamItems),
  attempt('ZyvoTeamDirUserBatchOp', () => ({ ...inTeam, ...teamMembers(), op_type: 1 })),
  attempt('ZyvoTeamUserAdd', teamMembers),
  attempt('ZyvoTeamUserModify', () => ({ ...teamMembers(), auth_level: 20 })),
  attempt('ZyvoTeamMemberGroupAdd', () => ({ member_group_name: 'intruder' })),
  attempt('ZyvoTeamModifyTeam', () => ({ team_name: 'intruder' })),
  attempt('ZyvoTeamUserInvite', () => ({})),
  attempt('DiskDirBatchList', teamItems),
  attempt('DiskFileBatchQuery', teamItems),
  attempt('LibDirPathGet', () => inTeam),
  attempt('DiskFileBatchDownload', teamItems),
  attempt('DiskDirFileBatchCopy', teamItems),
  attempt('DiskDirFileBatchDelete', teamItems),
  attempt('DiskFileUpload', () => ({ pdir_key: inTeam.dir_key, filename: 'intruder' })),

  attempt('ZyvoInboxAdd', () => ({ dir_item: { dir_key: keys.folder } })),
  attempt('ZyvoInboxInfoGet', () => ({ dir_item: { dir_key: keys.folder } })),
  attempt('ZyvoInboxAccessPolicySet', () => ({ inbox_key: inboxKey, is_close_inbox: true })),

  attempt('ZyvoShareAddV2', () => ({ file_list: items().file_list })),
  attempt('ZyvoShareAddV2', () => ({ ...items(), share_type: 1 })),
  attempt('ZyvoDocGetDocKey', () => ({ file_id: keys.file })),
  attempt('ZyvoShareList', () => ({})),
  attempt('ZyvoShareDelete', () => ({ share_key_list: [links.given] })),
  attempt('ZyvoSharePwdCreate', () => ({ share_key: links.given, share_pwd: 'abc123' })),
  attempt('ZyvoSharePwdModify', () => ({ share_key: links.locked, share_new_pwd: 'abc123' })),
  attempt('ZyvoSharePwdDelete', () => ({ share_key: links.locked })),
  attempt('ZyvoShareView', () => ({ share_key: links.locked })),
  attempt('ZyvoShareView', () => ({ share_key: links.locked, share_pwd: 'guess1' })),
  attempt('ClipBoardTrans', items),
  attempt('ClipBoardView', () => ({ trans_key: links.locked })),
  attempt('ZyvoShareGetRecord', () => ({ share_key: links.locked })),
  attempt('ZyvoSharePartSaveData', () => ({
    share_key: links.locked,
    dst_pdir_key: stranger.mainFolder,
  })),
  attempt('ZyvoSharePartSaveData', () => ({
    share_key: links.given,
    dst_pdir_key: owner.mainFolder,
  })),
  ...(['given', 'locked'] as const).flatMap((link) => [
    attempt('ZyvoShareDirList', () => ({ share_key: links[link], dir_key: keys.folder })),
    attempt('ZyvoShareDirList', () => ({ share_key: links[link], dir_key: owner.mainFolder })),
    attempt('ZyvoShareBatchDownload', () => ({ share_key: links[link], ...items() })),
    attempt('ZyvoSharePartDownload', () => ({ share_key: links[link], ...items() })),
  ]),
])('%s shows and changes nothing of another account', async (name, request) => {
  // Taken by the owner, whose rights do not depend on the attempt. The group and the team need
  // snapshots of their own besides the one of the account.
  const before = [await everythingOf(owner), await groupListing(), await everythingInTeam()];
  // Sends the request once as a plain user and once with the team's head, so a row makes two
  // attempts between one pair of snapshots.
  for (const head of [undefined, team.head]) {
    // A refusal counts as an empty answer, because a command may either refuse or answer with
    // nothing of interest. Errors of another kind are thrown again, so a broken connection can't
    // pass for a refusal.
    const answer = await stranger.command(name, request() as never, head).catch((error: Error) => {
      if (!(error instanceof CommandError)) throw error;
      return {};
    });
    // Searches the whole answer as text, so a name is found however deeply it is nested. The last
    // three words are field names: their mere presence means that an address or key was handed
    // out.
    expect(JSON.stringify(answer)).not.toMatch(/secret|intruder|download_url|inbox_key|invite_url/);
  }
  const after = [await everythingOf(owner), await groupListing(), await everythingInTeam()];
  // Catches changes that the answer didn't admit to, such as a deletion reported as refused.
  expect(after).toEqual(before);
  // A copy into the stranger's folder would leave the owner's snapshots equal, but would show in
  // these counts.
  expect(await everythingOf(stranger)).toMatchObject({ index_number: 0, used_space: 0 });
});

/**
 * Shared by the stranger's attempt and the owner's snapshot, so both ask for the same listing.
 */
function groupPage() {
  const dir_list = [{ dir_key: group.key }];
  return { owner: group.owner, disk_dir_batch_list_msg_req: { dir_list } };
}

/**
 * Asks with the team's head for the team's data, its members and the contents of both folders, so
 * a changed name, a member brought back or a new file makes the snapshots differ.
 */
async function everythingInTeam() {
  const { head, top } = team;
  const dir_list = [top, inTeam.dir_key].map((dir_key) => ({ dir_key }));
  return {
    data: await owner.command('ZyvoTeamTeamDataGet', {}, head),
    members: await owner.command('ZyvoTeamUserAndGroupGet', {}, head),
    listings: await owner.command('DiskDirBatchList', { dir_list }, head),
  };
}

function groupListing() {
  return owner.command('ShareDirAllList', groupPage());
}

it.each(['given', 'locked'] as const)(
  'the page of the %s link shows nothing else',
  async (link) => {
    const page = `/s/${links[link]}`;
    // Four wishes times five keys, the main folder and the four in keys, make 20 addresses; the
    // office address below is the 21st for each link.
    const wishes = ['dir', 'view', 'download', 'client'].flatMap((wish) =>
      [owner.mainFolder, ...Object.values(keys)].map((key) => `${page}?${wish}=${key}`),
    );
    for (const path of [...wishes, `/office?share_key=${links[link]}&fid=${keys.file}`]) {
      const text = await (await fetch(service.address + path)).text();
      // The given link has to say that the item does not exist, while the locked one has to ask
      // for its password whatever key is named.
      expect(text).toMatch(link === 'given' ? /不存在/ : /请输入分享密码/);
      expect(text).not.toContain('secret');
    }
  },
);

/**
 * Gathers what an attempt could alter in an account: contents, bin, groups, links and activity.
 * The server's time is overwritten after the spread, since a moving clock would make two equal
 * snapshots differ.
 */
async function everythingOf(user: TestUser) {
  return {
    ...(await user.command('DiskUserInfoGet', {})),
    server_time: 0,
    listing: await user.command('DiskDirBatchList', { dir_list: [{ dir_key: user.mainFolder }] }),
    bin: await user.command('DiskRecycleList', {}),
    groups: await user.command('LibGetPicGroup', {}),
    sharedGroups: await user.command('ShareDirDirList', {}),
    links: await user.command('ZyvoShareList', {}),
    activity: await user.command('GetRecentFeedDayList', {}),
  };
}
