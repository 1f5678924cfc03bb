/*
 * Checks that a changing command acts once although its answer is lost on the way. `relq` sends
 * the commands, `faults` withholds answers, and the service's interceptor records what was
 * answered under a request id and runs `beforeRepetition` when an id comes again. `cases` prepares
 * the drive and a request for each command, and the tests compare what `driveAtRest` reads before
 * and after. `user`, `relq`, `head` and `answers` are shared and set anew for each test, so a
 * request must be made inside the test, and encoded after that, because making it may set `head`.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import {
  decodeAnswer,
  encodeRequest,
  resultCodes,
  type ChangingCommand,
  type CommandMessages,
  type CommandName,
  type ExtReqHead,
} from '@protocol';
import { VerifyType } from '@protocol/verifyTypes';
import { Faults } from '@service/faults';
import { addGroup } from '@service/groups/testing';
import { createSafebox, safeKeyOf, takeCode, TEST_ANSWERS } from '@service/safebox/testing';
import { Decision, NoticeType } from '@service/store/teamNotices';
import { TeamLevel } from '@service/store/teams';
import { addTeam, type TestTeam } from '@service/teams/testing';
import { startTestService, type TestService, type TestUser } from '@service/testing';
import { packed } from '@tests/samples/archives';
import { torrentOf } from '@tests/samples/torrents';
import { coreCodes } from '../coreCodes';
import { RelqSDKJSObject } from './relqSDKJSObject';

const PHONE = '13800000000';
const MAIL = 'mira@example.org';
const SECRET = 'safe enough';
const digest = 'a'.repeat(32);
const DAY = 24 * 60 * 60;

const faults = new Faults();
let service: TestService;
let user: TestUser;
let relq: RelqSDKJSObject;
let head: ExtReqHead | undefined;
let accounts = 0;
/** How far the service's clock is ahead. */
let hours = 0;

/** What the service answered to each request with an id, whether it arrived or not. */
let answers: { id: string; code: string; body: Buffer }[];
/**
 * Runs in the service before a repeated request is handled. Nothing resets it between tests, so a
 * test sets it before it sends what will be repeated.
 */
let beforeRepetition: () => Promise<unknown>;

beforeAll(async () => {
  service = await startTestService({
    log: () => {},
    // Reads `hours` at each call, so raising it by 9 puts the clock 32,400,000 milliseconds ahead
    // at once, and it stays there for the tests that follow.
    now: () => Date.now() + hours * 3_600_000,
    async intercept(request, response) {
      const id = request.headers['x-request-id'] as string | undefined;
      // An id is known once an answer to it was recorded, so the first request passes straight
      // through.
      if (id && answers.some((known) => known.id === id)) await beforeRepetition();
      // Has to come before `write` and `end` are wrapped. The recorder then stands in front of
      // whatever the fault has put in their place, and notes an answer in full even if it gets no
      // further.
      await faults.intercept(request, response);
      if (!id) return false;
      const parts: Uint8Array[] = [];
      const write = response.write.bind(response) as (part: Uint8Array) => boolean;
      const end = response.end.bind(response) as (part?: Uint8Array) => typeof response;
      // `push` returns the new length, which is at least 1, so the part is written in any case.
      response.write = ((part: Uint8Array) => parts.push(part) && write(part)) as typeof write;
      response.end = ((part: Uint8Array = Buffer.alloc(0)) => {
        const code = String(response.getHeader('x-ret'));
        answers.push({ id, code, body: Buffer.concat([...parts, part]) });
        return end(part);
      }) as typeof response.end;
      return false;
    },
  });
});
afterAll(() => service.remove());

beforeEach(async () => {
  answers = [];
  head = undefined;
  // What was sent is part of the compared state, so mail of earlier tests has to go. The folder is
  // made again because `driveAtRest` reads it.
  rmSync(outbox(), { recursive: true, force: true });
  mkdirSync(outbox());
  // `accounts` counts on through all tests, since they share one service and a user name must not
  // come twice.
  user = await service.addUser(`mira${(accounts += 1)}`);
  relq = new RelqSDKJSObject(service.address);
  const { uin, st, stkey } = user.tickets;
  relq.setLoginType(6);
  await new Promise<void>((resolve, reject) => {
    // Keyed by the numbers that the login manager uses: 2 for the uin, 23 and 27 for the two
    // tickets.
    const info = { 2: String(uin), 23: st, 27: stkey };
    const ignore = () => {};
    relq.getLoginManager().loginMap(info, () => resolve(), reject, ignore, ignore);
  });
  // Vitest calls a function that `beforeEach` returns once the test is over.
  return () => relq.destroy();
});

/** All that is stored and all that was sent, once no task is at work. A torrent waits for its sources. */
async function driveAtRest(): Promise<Record<string, unknown>> {
  const { database } = service.store;
  const atWork = database
    .prepare("SELECT count(*) FROM tasks WHERE status = 'open' AND kind != 'offline'")
    .pluck();
  // Tasks go on after their command was answered. Reading the tables earlier would give a state
  // that still changes, and two snapshots would differ by chance.
  await expect.poll(() => atWork.get()).toBe(0);
  const tables = database
    .prepare("SELECT name FROM sqlite_schema WHERE type = 'table' AND name != 'answers'")
    .pluck()
    .all() as string[];
  // `tasks` is read without rows here and its entry is replaced below by three of its columns, so
  // the others, `status` among them, take no part in a comparison.
  const rows = (table: string) =>
    database.prepare(`SELECT * FROM "${table}"${table === 'tasks' ? ' WHERE FALSE' : ''}`).all();
  return {
    ...Object.fromEntries(tables.map((table) => [table, rows(table)])),
    tasks: database.prepare('SELECT id, kind, input FROM tasks').all(),
    outbox: readdirSync(outbox()),
  };
}

/**
 * A function, because `service` is there only after `beforeAll`.
 */
const outbox = () => join(service.dataFolder, 'outbox');
let names = 0;
/**
 * The number runs on through all tests, so no two calls give the same name: `1.txt`, then `2`.
 */
const newName = (ending = '') => `${(names += 1)}${ending}`;
/**
 * Puts the file straight into the service, without a command. The default folder is worked out at
 * each call and so belongs to the user of the running test.
 */
const file = (ending = '.txt', content?: Buffer, folder = user.mainFolder) => ({
  file_id: service.addFile(folder, newName(ending), content).key,
});
const folder = async (pdir_key = user.mainFolder) => ({
  dir_key: (await user.command('DiskDirCreate', { pdir_key, dir_name: newName() })).dir_key!,
});
/** A folder and a file. */
const items = async () => ({ dir_list: [await folder()], file_list: [file()] });
/**
 * Leaves a folder and a file in the recycle bin and returns the keys they had before, which still
 * name them there.
 */
const deleted = async () => {
  const batch = await items();
  await user.command('DiskDirFileBatchDelete', batch);
  return batch;
};
const note = async () =>
  (await user.command('NoteAdd', { item_htmltext: { note_html_content: newName() } })).note_id!;
const deletedNotes = async () => {
  const note_ids = [await note()];
  await user.command('NoteDelete', { note_ids });
  return { note_ids };
};
const noteGroup = async () =>
  (await user.command('NoteGroupAdd', { group_name: newName() })).group_item!.group_id;
const pictureGroup = async () =>
  (await user.command('LibCreatePicGroup', { group_name: newName() })).group_id;
/**
 * Another owner can be given, for a share that `user` saves from.
 */
const share = async (owner = user) => {
  const file_list = [{ file_id: service.addFile(owner.mainFolder, newName('.txt')).key }];
  return (await owner.command('ZyvoShareAddV2', { file_list })).share_key!;
};
const withPassword = async () => {
  const share_key = await share();
  await user.command('ZyvoSharePwdCreate', { share_key, share_pwd: 'abc123' });
  return { share_key };
};
/**
 * Describes the content without sending it, so a command that gets nothing more starts an upload
 * and leaves it unfinished. The size counts characters, which equals the bytes as long as the
 * content is plain ASCII.
 */
const upload = (content: string, folder = user.mainFolder) => ({
  pdir_key: folder,
  filename: newName(),
  file_size: content.length,
  file_sha: createHash('sha1').update(content).digest('hex'),
});
const another = () => service.addUser(`other${(accounts += 1)}`);
const group = async (members?: TestUser[]) => addGroup(service, newName(), user, members);
/**
 * Also sets `head`, with which the tests send their request. Whatever reads `head`, such as
 * `memberGroup`, must run after this.
 */
const team = (members: TestUser[] = []): TestTeam => {
  const made = addTeam(service, newName(), user, members);
  head = made.head;
  return made;
};
/**
 * Returns both keys, so the result can be spread into a request about the folder as well as into
 * one about the file.
 */
const inTeam = async () => {
  const { addFolder } = team();
  const dir_key = addFolder(newName());
  return { dir_key, file_id: file('.txt', undefined, dir_key).file_id };
};
const deletedInTeam = async () => {
  const batch = { file_list: [{ file_id: (await inTeam()).file_id }] };
  await user.command('ZyvoTeamDirFileBatchDeleteEx', batch, head);
  return batch;
};
const memberGroup = async () =>
  (await user.command('ZyvoTeamMemberGroupAdd', { member_group_name: newName() }, head))
    .member_group_info!.member_group_id;
const phoneCode = { business_id: 1002, verify_way: 1, verify_id: PHONE };
/**
 * The answer to the offer is passed on as the request that starts the task. Its one source is on
 * this machine, so nothing is fetched from elsewhere.
 */
const torrent = async () => {
  const sources = { webSeeds: ['http://127.0.0.1:1/'] };
  const torrent_data = torrentOf('a', { 'a.bin': Buffer.from('a') }, sources).toString('hex');
  const offer = await user.command('OdAddBtTorrentFile', { torrent_data });
  return { ...offer, is_default_dir: true };
};
/**
 * The user is new in each test and has no other task, so the first one in the list is the one just
 * added.
 */
const offlineTask = async () => {
  await user.command('OdAddUrlTask', { url: 'http://127.0.0.1:1/' });
  return (await user.command('OdGetTaskList', {})).task_list![0].task_id!;
};
const unpacking = () => ({
  src_file_id: file('.zip', packed('zip', { 'a.txt': 'a' })).file_id,
  dst_pdir_key: user.mainFolder,
});
const conversion = () => ({ file_item: file('.pdf', Buffer.from('%PDF-')), convert_type: 0 });
/**
 * Moves a folder and a file in and returns them too: the cases name them inside the box by the
 * keys they had outside.
 */
const safebox = async () => {
  const { safe_token, top } = await createSafebox(user, SECRET);
  const content = { dir_list: [await folder()], file_list: [file()] };
  await user.command('SafeBoxMoveIn', content);
  return { safe_token, top, content };
};
/**
 * Takes the code out of what the service has sent, and leaves it unused for the command that is to
 * check it.
 */
const proven = async () => {
  const mail = { verify_type: VerifyType.mail, verify_id: MAIL };
  await user.command('SafeBoxSendVerifyCode', mail);
  return { ...mail, verify_code: takeCode(service, MAIL) };
};

/**
 * Has an entry for each changing command, so one that is added to the protocol without a case here
 * fails the type check.
 */
type Cases = {
  [Name in ChangingCommand]: () =>
    CommandMessages[Name]['request'] | Promise<CommandMessages[Name]['request']>;
};

/**
 * A case prepares its ground through `user` or the store rather than `relq`, and returns the
 * request alone. The tests expect exactly two recorded answers, so the preparation must not add to
 * them.
 */
const cases: Cases = {
  BatchDelRecentFeedItem: async () => {
    await share();
    const { feed_list } = await user.command('GetRecentFeedDayList', {});
    return { feed_id_list: [feed_list![0].feed_items![0].feed_id!] };
  },
  ClipBoardTrans: items,
  CloudConfigSet: () => ({ item: [{ key: 'a', value: 'b' }] }),
  DiskDirAttrModify: async () => ({ ...(await folder()), dst_dir_name: newName() }),
  DiskDirCreate: () => ({ pdir_key: user.mainFolder, dir_name: newName() }),
  DiskDirFileBatchCopy: async () => ({ ...(await items()), dst_pdir_key: user.mainFolder }),
  DiskDirFileBatchDelete: items,
  // The request names nothing; the unfinished upload is there so that the command has something to
  // delete.
  DiskDirFileBatchDeleteEx: async () => {
    await user.command('DiskFileUpload', upload('on its way'));
    return {};
  },
  DiskDirFileBatchMove: async () => ({
    ...(await items()),
    dst_pdir_key: (await folder()).dir_key,
  }),
  DiskFileRename: () => ({ ...file(), filename: newName() }),
  DiskFileUpload: () => {
    // Must be the same content that `upload` takes the size and the hash of.
    const file_data = Buffer.from('same').toString('base64');
    return { ...upload('same'), file_data, file_exist_option: 6, upload_id: 'same' };
  },
  DiskRecycleClear: async () => deleted().then(() => ({})),
  // The recycle bin has its own names for the keys, so `dir_key` becomes `recycle_dir_key` and
  // `file_id` becomes `recycle_file_id`.
  DiskRecycleDirFileBatchRestore: async () => {
    const { dir_list, file_list } = await deleted();
    return {
      dir_list: dir_list.map(({ dir_key }) => ({ recycle_dir_key: dir_key })),
      file_list: file_list.map(({ file_id }) => ({ recycle_file_id: file_id })),
    };
  },
  DiskRecycleDirFileClear: deleted,
  DiskTempFileBatchDelete: async () => {
    const { file_id } = await user.command('DiskFileUpload', upload('on its way'));
    return { file_list: [{ file_id }] };
  },
  FilePreviewCompressedFileDecompress: unpacking,
  // The answer that starts the unpacking serves as the request that cancels it.
  FilePreviewCompressedFileDecompressCancel: async () =>
    user.command('FilePreviewCompressedFileDecompress', unpacking()),
  KeshmailSendMail: () => ({
    from_user: `${user.tickets.uin}@zyvo`,
    to_user_list: [MAIL],
    content: 'a',
  }),
  LibBatchMovePicToGroup: async () => ({
    dst_group_id: await pictureGroup(),
    items: [file('.jpg')],
  }),
  LibCreatePicGroup: () => ({ group_name: newName() }),
  LibDeletePicGroup: async () => ({ group_id: await pictureGroup() }),
  LibModPicGroup: async () => ({ group_id: await pictureGroup(), dst_group_name: newName() }),
  LibSetGroupCover: () => ({ group_id: 1, ...file('.jpg') }),
  NoteAdd: () => ({ item_htmltext: { note_html_content: 'a' } }),
  NoteDelete: async () => ({ note_ids: [await note()] }),
  NoteGroupAdd: () => ({ group_name: newName() }),
  NoteGroupDelete: async () => ({ group_id: await noteGroup() }),
  NoteGroupModify: async () => ({ group_id: await noteGroup(), dst_group_name: newName() }),
  NoteInfoRefresh: async () => ({ note_id: await note() }),
  NoteModify: async () => ({ note_id: await note(), note_title: 'b' }),
  NoteMoveToGroup: async () => ({ note_ids: [await note()], dst_group_id: await noteGroup() }),
  NotePreUpload: () => ({ file: upload('picture') }),
  NoteRecycleClear: deletedNotes,
  NoteRecycleRestore: deletedNotes,
  OdAddBtTask: torrent,
  OdAddUrlTask: () => ({ url: 'http://127.0.0.1:1/' }),
  OdContinueTask: async () => ({ sub_task_list: [await offlineTask()] }),
  OdDelTaskItem: async () => ({ task_id: [await offlineTask()] }),
  PdfConvertOffice: conversion,
  PdfConvertTerminate: async () => user.command('PdfConvertOffice', conversion()),
  PwdAdd: () => ({ pwd_md5: digest }),
  PwdDelete: async () => {
    await user.command('PwdAdd', { pwd_md5: digest });
    return { pwd_md5: digest };
  },
  PwdModify: async () => {
    await user.command('PwdAdd', { pwd_md5: digest });
    return { old_pwd_md5: digest, new_pwd_md5: 'b'.repeat(32) };
  },
  PwdVerify: async () => {
    await user.command('PwdAdd', { pwd_md5: digest });
    return { pwd_md5: digest, is_get_pwd_token: true };
  },
  SafeBoxCheckVerifyCode: proven,
  SafeBoxDirAttrModify: async () => {
    const { safe_token, content } = await safebox();
    return { safe_token, safe_req: { ...content.dir_list[0], dst_dir_name: newName() } };
  },
  SafeBoxDirCreate: async () => {
    const { safe_token, top } = await safebox();
    return { safe_token, pdir_key: top, dir_name: newName() };
  },
  SafeBoxDirFileBatchDel: async () => {
    const { safe_token, content } = await safebox();
    return { safe_token, safe_req: content };
  },
  // Moves the file into the folder that came into the box with it, so source and target both lie
  // inside.
  SafeBoxDirFileBatchMove: async () => {
    const { safe_token, content } = await safebox();
    const dst_pdir_key = content.dir_list[0].dir_key;
    return { safe_token, safe_req: { file_list: content.file_list, dst_pdir_key } };
  },
  SafeBoxFileRename: async () => {
    const { safe_token, content } = await safebox();
    return { safe_token, safe_req: { ...content.file_list[0], filename: newName() } };
  },
  SafeBoxMoveIn: async () => {
    await createSafebox(user, SECRET);
    return items();
  },
  SafeBoxMoveOut: async () => {
    const { safe_token, content } = await safebox();
    return { safe_token, safe_req: { ...content, dst_pdir_key: user.mainFolder } };
  },
  SafeBoxPasswordMod: async () => {
    await createSafebox(user, SECRET);
    return {
      old_safe_key: await safeKeyOf(user, SECRET),
      new_safe_key: await safeKeyOf(user, 'another'),
    };
  },
  SafeBoxPasswordSet: async () => ({
    safe_key: await safeKeyOf(user, SECRET),
    safe_strategy: { verify_type: VerifyType.questions, items: TEST_ANSWERS },
  }),
  // A wrong guess on purpose: whatever the service stores about it must be stored once, even if
  // the answer has to be asked for twice.
  SafeBoxPasswordVerify: async () => {
    await createSafebox(user, SECRET);
    return { safe_key: await safeKeyOf(user, 'a wrong guess') };
  },
  SafeBoxSendVerifyCode: () => ({ verify_type: VerifyType.mail, verify_id: MAIL }),
  // `proven` gives one flat object, but the strategy wants the type beside the mail item, hence
  // the split.
  SafeBoxSetSafeStrategy: async () => {
    await createSafebox(user, SECRET);
    const { verify_type, ...mail_item } = await proven();
    return { safe_key: await safeKeyOf(user, SECRET), safe_strategy: { verify_type, mail_item } };
  },
  SafeBoxVerifySafeQuestion: async () => {
    await createSafebox(user, SECRET);
    return { items: TEST_ANSWERS.map((answer) => ({ ...answer, answer: 'wrong' })) };
  },
  ShareDirDirCreate: () => ({ dir_name: newName() }),
  ShareDirDirDelete: async () => ({ owner: (await group()).owner }),
  ShareDirDirFileBatchDelete: async () => {
    const { key, owner } = await group();
    return { owner, file_list: [file('.txt', undefined, key)] };
  },
  ShareDirDirFileCopyFromZyvo: async () => {
    const { key, owner } = await group();
    return { owner, ...(await items()), dst_pdir_key: key };
  },
  ShareDirDirFileCopyToZyvo: async () => {
    const { key, owner } = await group();
    const file_list = [file('.txt', undefined, key)];
    return { owner, file_list, dst_pdir_key: user.mainFolder };
  },
  // The group belongs to somebody else here, with `user` as the member who leaves it.
  ShareDirDirLeave: async () => {
    const { key } = await addGroup(service, newName(), await another(), [user]);
    return { dir_key: key, uin: user.tickets.uin };
  },
  ShareDirDirModify: async () => ({ owner: (await group()).owner, dir_name: newName() }),
  ShareDirFileModify: async () => {
    const { key, owner } = await group();
    return { owner, ...file('.txt', undefined, key), modify_type: 2, dst_filename: newName() };
  },
  ShareDirFileUpload: async () => {
    const { key, owner } = await group();
    return { owner, ...upload('to a group', key) };
  },
  ShareDirSubDirCreate: async () => {
    const { key, owner } = await group();
    return { owner, pdir_key: key, dir_name: newName() };
  },
  ZyvoActCloseYellowBar: async () => {
    service.store.serviceNotices.publish({ kind: 'bar', title: '', text: newName(), link: '' });
    const { notion } = await user.command('ZyvoActGetNotion', {});
    return { act_id: notion!.yellow_bar!.act_id };
  },
  ZyvoDelNoticeItem: () => {
    const { uin: by } = user.tickets;
    const notice = { space: team().uin, type: NoticeType.folder, text: '', by, to: [by] };
    service.store.teamNotices.add(notice);
    return { is_clear_all: true };
  },
  ZyvoDocGetDocKey: () => file('.docx'),
  ZyvoDocNewEx: () => ({ type: 1, pdir_key: user.mainFolder, filename: newName() }),
  ZyvoInboxAccessPolicySet: async () => {
    const { inbox_key } = await user.command('ZyvoInboxAdd', { dir_item: await folder() });
    return { inbox_key, is_close_inbox: true };
  },
  ZyvoInboxAdd: async () => ({ dir_item: await folder() }),
  // The notice comes from another user and goes to `user`, who decides on it. Its id is known only
  // from the service's list, which has to be asked with the team's `head`.
  ZyvoProcessNoticeItem: async () => {
    const { uin: by } = (await another()).tickets;
    const to = [user.tickets.uin];
    service.store.teamNotices.add({ space: team().uin, type: NoticeType.wish, text: '', by, to });
    const { notice_list } = await user.command('ZyvoPageGetNoticeList', {}, head);
    return { notice_id: notice_list![0].notice_id, read_flag: Decision.agreed };
  },
  ZyvoShareAddV2: items,
  ZyvoShareDelete: async () => ({ share_key_list: [await share()] }),
  ZyvoShareModify: async () => ({
    share_key: await share(),
    zyvo_share_auth_info: { pass_word: 'abc123' },
  }),
  // The share is another user's, and what it holds is saved to the own drive.
  ZyvoSharePartSaveData: async () => ({
    share_key: await share(await another()),
    dst_pdir_key: user.mainFolder,
  }),
  ZyvoSharePwdCreate: async () => ({ share_key: await share(), share_pwd: 'abc123' }),
  ZyvoSharePwdDelete: withPassword,
  ZyvoSharePwdModify: async () => ({ ...(await withPassword()), share_new_pwd: 'xyz789' }),
  ZyvoTeamDirAttrModify: async () => ({ ...(await inTeam()), dst_dir_name: newName() }),
  ZyvoTeamDirCreate: () => ({ pdir_key: team().top, dir_name: newName() }),
  ZyvoTeamDirFileBatchDeleteEx: async () => {
    const { file_id } = await inTeam();
    return { file_list: [{ file_id }] };
  },
  ZyvoTeamDirFileCopyFromZyvo: async () => ({
    ...(await items()),
    dst_pdir_key: (await inTeam()).dir_key,
  }),
  ZyvoTeamDirUserBatchOp: async () => {
    const member = await another();
    const dir_key = team([member]).addFolder(newName());
    return { dir_key, op_type: 1, auth_level: TeamLevel.read, member_uin_list: [uinOf(member)] };
  },
  ZyvoTeamFileRename: async () => ({ ...(await inTeam()), filename: newName() }),
  // `team` comes first, because `memberGroup` sends the `head` that it sets.
  ZyvoTeamGroupMemberOp: async () => {
    team();
    const member_uin_list = [uinOf(user)];
    return { member_group_id: await memberGroup(), op_type: 1, member_uin_list };
  },
  ZyvoTeamGroupModify: async () => {
    team();
    return { member_group_id: await memberGroup(), member_group_name: newName() };
  },
  ZyvoTeamMemberGroupAdd: () => {
    team();
    return { member_group_name: newName() };
  },
  ZyvoTeamMemberGroupDel: async () => {
    team();
    return { member_group_id: await memberGroup() };
  },
  // The new number is asked for after a code was sent, taken and checked. The checks build on each
  // other, so their order matters.
  ZyvoTeamModifyTeam: async () => {
    team();
    await user.command('ZyvoTeamVerifyCodeSend', phoneCode, head);
    const verify_code = takeCode(service, PHONE);
    await user.command('ZyvoTeamVerifyCodeCheck', { ...phoneCode, verify_code }, head);
    return { phone_number: '13900000000' };
  },
  ZyvoTeamRecycleClear: async () => deletedInTeam().then(() => ({})),
  ZyvoTeamRecycleDirFileClear: deletedInTeam,
  ZyvoTeamUserAdd: async () => {
    team();
    return { user_uin_list: [uinOf(await another())] };
  },
  ZyvoTeamUserBatchDelete: async () => {
    const member = await another();
    team([member]);
    return { user_uin_list: [uinOf(member)] };
  },
  ZyvoTeamUserInvite: () => {
    team();
    return { invite_attr_info: { invite_type: 1 }, mail_addr_list: [MAIL] };
  },
  ZyvoTeamUserInviteModify: async () => {
    team();
    const { invite_key } = await user.command('ZyvoTeamUserInvite', {}, head);
    return { invite_key, invite_attr_info: { expired_time: DAY, need_review: true } };
  },
  ZyvoTeamUserModify: async () => {
    const member = await another();
    team([member]);
    return { user_uin: uinOf(member), auth_level: TeamLevel.manager };
  },
  ZyvoTeamVerifyCodeCheck: async () => {
    team();
    await user.command('ZyvoTeamVerifyCodeSend', phoneCode, head);
    return { ...phoneCode, verify_code: takeCode(service, PHONE) };
  },
  ZyvoTeamVerifyCodeSend: () => {
    team();
    return phoneCode;
  },
};

function uinOf({ tickets }: TestUser): number {
  return tickets.uin;
}

function sendLosingAnswer<Name extends CommandName>(
  name: Name,
  request: CommandMessages[Name]['request'],
): Promise<Buffer> {
  // Planned before sending, for one answer: the repetition gets through.
  faults.plan(name, { kind: 'lose answer' });
  return relq.send(name, encodeRequest(name, request, head));
}

/** What a second one adds is a second on purpose, or nothing that anybody meets. */
const meantAnew: ChangingCommand[] = [
  'ClipBoardTrans',
  'NoteAdd',
  'NotePreUpload',
  'PwdVerify',
  'ZyvoTeamRecycleClear',
];

/** A password that was changed the first time counts as a guess the second time. */
const amountsIn = ({ day_counts: _, ...drive }: Record<string, unknown>) =>
  Object.entries(drive).map(([what, all]) => [what, (all as unknown[]).length]);

it.each(Object.entries<() => unknown>(cases))(
  'acts once on %s when its answers are lost, also for whoever asks again after the outage',
  async (name, make) => {
    // Fakes `performance` alone. Timers and `Date` run on, so polling still works, while advancing
    // by 60,000 makes `performance.now()` jump a minute ahead.
    vi.useFakeTimers({ toFake: ['performance'] });
    onTestFinished(() => void vi.useRealTimers());
    const command = name as ChangingCommand;
    let afterFirst: Record<string, unknown> = {};
    beforeRepetition = async () => {
      // The repetition has arrived but is not handled yet, so this is the state that the first
      // request alone has left.
      afterFirst = await driveAtRest();
      // The outage outlasts all tries.
      vi.advanceTimersByTime(60_000);
    };
    // Comes before the fault is planned, as the preparation sends commands too and could use it
    // up.
    const request = (await make()) as CommandMessages[ChangingCommand]['request'];
    const send = () => relq.send(command, encodeRequest(command, request, head));
    // Both the first answer and the one to the repetition are lost. By then the clock has jumped,
    // so the client gives up with `notConnected`.
    faults.plan(command, { kind: 'lose answer' }, 2);
    await expect(send()).rejects.toMatchObject({ code: coreCodes.notConnected });
    expect(answers.map(({ code }) => code)).toEqual(['0', '0']);
    const [{ body }, repeated] = answers;
    expect(repeated.body).toEqual(body);
    // A batch can succeed as a whole and refuse single items. `"retcode":0` passes, while
    // `"retcode":12` or `"retcode":-5` would show that the case did not do its work.
    expect(JSON.stringify(decodeAnswer(command, body))).not.toMatch(/"retcode":-?[1-9]/);
    expect(await driveAtRest()).toEqual(afterFirst);

    if (meantAnew.includes(command)) return;
    // From here on the clock must stand still and `afterFirst` must keep what it has.
    beforeRepetition = async () => {};
    // Some are told that it is done already.
    await send().catch(() => undefined);
    // Compares the numbers of rows, not their contents: a second request may write a value again,
    // but must not add or remove anything.
    expect(amountsIn(await driveAtRest())).toEqual(amountsIn(afterFirst));
  },
);

it.each(Object.entries<() => unknown>(cases))(
  'lets nobody else change by %s what they know the keys of',
  async (name, make) => {
    const command = name as ChangingCommand;
    const request = (await make()) as CommandMessages[ChangingCommand]['request'];
    const stranger = await another();
    // Turns each row into a text with its table in front. Rows that mention the stranger are left
    // out, since those may change, and so are the counters in `sqlite_sequence`, which move with
    // whatever the stranger adds to the own drive.
    const rows = async () =>
      Object.entries(await driveAtRest())
        .filter(([table]) => table !== 'sqlite_sequence')
        .flatMap(([table, all]) => (all as unknown[]).map((row) => table + JSON.stringify(row)))
        .filter((row) => !row.includes(String(uinOf(stranger))));
    // Read once the stranger exists, so that making the account does not count as a change.
    const before = await rows();
    await stranger.command(command, request, head).catch(() => undefined);
    const after = new Set(await rows());
    // A row that was changed or removed is missing under its old text. Added rows do not matter
    // here: renaming a folder would be found, a new one would not.
    expect(before.filter((row) => !after.has(row))).toEqual([]);
  },
);

it('hears the answer that a repetition brings', async () => {
  beforeRepetition = async () => {};
  const body = await sendLosingAnswer('NoteAdd', await cases.NoteAdd());
  expect(body.length).toBeGreaterThan(0);
  // Two entries show that the first answer was lost, and equal ones that the service gave the same
  // answer again instead of adding a second note.
  expect(answers.map((answer) => answer.body)).toEqual([body, body]);
});

it('repeats a refusal, although nothing stands in the way any more', async () => {
  const place = { pdir_key: user.mainFolder, dir_name: newName() };
  const taken = await user.command('DiskDirCreate', place);
  // Removes the folder that was in the way, so a request that was carried out anew would succeed.
  // The refusal shows that the first answer is repeated.
  beforeRepetition = () => user.command('DiskDirFileBatchDelete', { dir_list: [taken] });
  const sent = sendLosingAnswer('DiskDirCreate', place);
  await expect(sent).rejects.toMatchObject({ code: resultCodes.folderNameTaken });
});

it.each([
  'DiskRecycleDirFileBatchRestore',
  'DiskRecycleDirFileClear',
  'SafeBoxMoveIn',
  'SafeBoxMoveOut',
  'ZyvoTeamRecycleDirFileClear',
] as const)('tells what came of %s when it is asked for again after an outage', async (command) => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  // The outage outlasts all tries.
  beforeRepetition = async () => void vi.advanceTimersByTime(60_000);
  const request = await cases[command]();
  // Lists at the top of the request get another batch id the second time, so the same wish comes
  // as different bytes and has to be recognized by its items.
  const send = (batch_id: string) => {
    // A request without one of the lists stays without it instead of getting an empty one.
    const inBatch = (items?: object[]) => items?.map((item) => ({ ...item, batch_id }));
    const { dir_list, file_list } = request as { dir_list?: object[]; file_list?: object[] };
    const lists = { dir_list: inBatch(dir_list), file_list: inBatch(file_list) };
    return relq.send(command, encodeRequest(command, { ...request, ...lists }, head));
  };
  faults.plan(command, { kind: 'lose answer' }, 2);
  await expect(send('first')).rejects.toMatchObject({ code: coreCodes.notConnected });
  // The computer slept through the night.
  hours += 9;
  // The items were dealt with the first time, so doing it again could refuse them. The answer has
  // to report them as done.
  const answer = decodeAnswer(command, await send('second'));
  expect(JSON.stringify(answer)).not.toMatch(/"retcode":-?[1-9]/);
});

it.each(['DiskDirFileBatchCopy', 'DiskRecycleDirFileBatchRestore', 'SafeBoxMoveIn'] as const)(
  'does anew what another machine has undone of %s before it is asked for again',
  async (command) => {
    vi.useFakeTimers({ toFake: ['performance'] });
    onTestFinished(() => void vi.useRealTimers());
    // The outage outlasts all tries.
    beforeRepetition = async () => void vi.advanceTimersByTime(60_000);
    const request = encodeRequest(command, await cases[command]());
    const send = () => relq.send(command, request);
    const { database } = service.store;
    // Counts what is not in the recycle bin, by space, so a move between the drive and the safebox
    // shows as well as a deletion.
    const counts = () =>
      ['folders', 'files'].map((table) =>
        database
          .prepare(`SELECT space, count(*) FROM ${table} WHERE recycled IS NULL GROUP BY space`)
          .all(),
      );
    faults.plan(command, { kind: 'lose answer' }, 2);
    await expect(send()).rejects.toMatchObject({ code: coreCodes.notConnected });
    // The service has acted although the client heard nothing, so this is already the state that
    // the user wants.
    const wanted = counts();

    // The highest id belongs to the file that the command has just dealt with: the copy, or the
    // file that the case added last.
    const file_id = database.prepare('SELECT key FROM files ORDER BY id DESC').pluck().get();
    const file_list = [{ file_id: file_id as string }];
    // Taking the file out of the box undoes the move, and that needs a token, which the password
    // gives.
    if (command === 'SafeBoxMoveIn') {
      const safe_key = await safeKeyOf(user, SECRET);
      const { safe_token } = await user.command('SafeBoxPasswordVerify', { safe_key });
      const safe_req = { file_list, dst_pdir_key: user.mainFolder };
      await user.command('SafeBoxMoveOut', { safe_token, safe_req });
    } else {
      // Goes through `user`, not `relq`, so the client under test does not learn of it.
      await user.command('DiskDirFileBatchDelete', { file_list });
    }
    // Makes sure that something was undone; otherwise the last comparison would hold without any
    // work.
    expect(counts()).not.toEqual(wanted);
    // The second answer is lost, too, but is there for the third request.
    faults.plan(command, { kind: 'lose answer' });
    beforeRepetition = async () => {};
    await send();
    // The file is back, and the folder, which nobody had touched, was not doubled.
    expect(counts()).toEqual(wanted);
  },
);

it('makes one copy when it is asked for again after an outage, and another when that has come', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  // The outage outlasts all tries.
  beforeRepetition = async () => void vi.advanceTimersByTime(60_000);
  // A folder of its own as the target, so that the counts below are those of the copies alone.
  const dst_pdir_key = (await folder()).dir_key;
  const batch = { ...(await items()), dst_pdir_key };
  const request = encodeRequest('DiskDirFileBatchCopy', batch);
  const copy = () => relq.send('DiskDirFileBatchCopy', request);
  const { folders, files } = service.store;
  const { id } = folders.byKey(dst_pdir_key)!;
  const copies = () => [folders.count(id), files.count(id)];
  faults.plan('DiskDirFileBatchCopy', { kind: 'lose answer' }, 2);
  await expect(copy()).rejects.toMatchObject({ code: coreCodes.notConnected });
  expect(copies()).toEqual([1, 1]);
  // An upload makes its folders meanwhile, a note is saved, and the user shares something.
  for (const command of ['DiskDirCreate', 'NoteAdd', 'ZyvoShareAddV2'] as const) {
    // These go through the same client and must not make it forget the copy that is still open.
    await relq.send(command, encodeRequest(command, await cases[command]()));
  }
  await copy();
  // The copy from the outage is taken as the answer to this request, so nothing is added.
  expect(copies()).toEqual([1, 1]);
  await copy();
  // That answer has arrived, so asking once more is a new wish and makes a second copy.
  expect(copies()).toEqual([2, 2]);

  faults.plan('DiskDirFileBatchCopy', { kind: 'lose answer' }, 2);
  await expect(copy()).rejects.toMatchObject({ code: coreCodes.notConnected });
  expect(copies()).toEqual([3, 3]);
  // Takes all three copied files and deletes them through `relq`, so this time the client knows of
  // it.
  const file_list = files.list(id, 'name').map(({ key }) => ({ file_id: key }));
  await relq.send('DiskDirFileBatchDelete', encodeRequest('DiskDirFileBatchDelete', { file_list }));
  await copy();
  // The copy is made anew as a whole: 3 + 1 folders, and 0 + 1 files after the deletion.
  expect(copies()).toEqual([4, 1]);

  faults.plan('DiskDirFileBatchCopy', { kind: 'lose answer' }, 2);
  await expect(copy()).rejects.toMatchObject({ code: coreCodes.notConnected });
  expect(copies()).toEqual([5, 2]);
  // The user goes on writing in the file, and wants the copy to have that, too.
  const { name: filename } = files.byKey(batch.file_list[0].file_id)!;
  const file_data = Buffer.from('new').toString('base64');
  // The name of the copied file replaces the new one from `upload`, and the folder is the same, so
  // the upload meets that very file.
  const saved = { ...upload('new'), filename, file_data, file_exist_option: 3 };
  await user.command('DiskFileUpload', saved);
  await copy();
  // The file has changed since the lost copy and is copied again, 2 + 1, while the unchanged
  // folder stays at 5.
  expect(copies()).toEqual([5, 3]);

  faults.plan('DiskDirFileBatchCopy', { kind: 'lose answer' }, 2);
  await expect(copy()).rejects.toMatchObject({ code: coreCodes.notConnected });
  expect(copies()).toEqual([6, 4]);
  const [{ dir_key: pdir_key }] = batch.dir_list;
  // This time the change lies inside the copied folder, where a new file is put.
  await user.command('DiskFileUpload', { ...saved, pdir_key, filename: newName() });
  await copy();
  // The other way round: the folder is copied again, 6 + 1, and the file, unchanged since the lost
  // copy, stays at 4.
  expect(copies()).toEqual([7, 4]);
});
