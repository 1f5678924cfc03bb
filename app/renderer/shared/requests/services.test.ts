// @vitest-environment happy-dom
import { beforeEach, describe, expect, it } from 'vitest';
import type { RelqRequestRecord } from '@bridge';
import { fakeBridge, type FakeBridge } from '@bridge/fake';
import { resultCodes } from '@protocol/resultCodes';
import { FileNode } from '../model/fileNode';
import { createDiskService } from './diskService';
import { namespace as diskServices } from './diskServices';
import { namespace as indepPwdServices } from './indepPwdServices';
import { whenSafeTokenEnds } from './safeTokenEnd';
import { SearchService } from './searchService';
import { ShareService } from './shareService';

let main: FakeBridge;
let answers: Record<string, unknown[]>;

beforeEach(() => {
  answers = {};
  useBridge();
});

function useBridge(members: Record<string, unknown> = {}): void {
  const invoke = ({ name }: RelqRequestRecord) => Promise.resolve(answers[name]?.shift() ?? {});
  main = fakeBridge({ 'relq.invoke': invoke, ...members });
  window.ZyvoJSBridge = main.bridge;
}

const sent = () =>
  main.calls
    .filter(([member]) => member === 'relq.invoke')
    .map(([, request]) => request as RelqRequestRecord);

const drive = () => createDiskService({ bussType: 0 });
const share = () => new ShareService({ bussType: 0 });
const search = () => new SearchService({ bussType: 0 });

const ownHead = { buss_type: 0, zyvo_team_info: {} };
const foreignHead = { zyvo_team_info: {} };
const folder = new FileNode({ dir_key: 'd', dir_name: 'A', pdir_key: 'p', ppdir_key: 'pp' });
const file = new FileNode({
  file_id: 'f',
  filename: 'a.txt',
  pdir_key: 'p',
  ppdir_key: 'pp',
  file_size: 9,
});
const dirItem = { pdir_key: 'p', dir_key: 'd', dir_name: 'A' };
const fileItem = { ppdir_key: 'pp', pdir_key: 'p', file_id: 'f', filename: 'a.txt' };
const fullItems = { dir_list: [{ ppdir_key: 'pp', ...dirItem }], file_list: [fileItem] };
const fileNodes = [file, folder];
const loadParams = { start: 0, count: 100, sortField: 2, sortReverse: true };
const owner = { share_root_dir_uin: 1, share_root_dir_key: 'r' };

type Sent = [call: () => unknown, name: string, data: object, head?: object | null];

describe('raw commands', () => {
  it.each<Sent>([
    [() => drive().fetchDirInfo(['k']), 'LibGetDirDetail', { dir_list: ['k'], get_all: true }],
    [
      () => drive().fetchDirInfo(['k'], false),
      'LibGetDirDetail',
      { dir_list: ['k'], get_all: false },
    ],
    [
      () => drive().fetchDocKey({ pdirKey: 'p', fileId: 'f', shareType: 0 }),
      'ZyvoDocGetDocKey',
      { pdir_key: 'p', file_id: 'f', share_type: 2 },
    ],
    [
      () =>
        drive().requestProtocolDownloadFile(undefined, fileItem, {
          share_key: 's',
          pwd: 'w',
          file_owner: 3,
        }),
      'ZyvoShareBatchDownload',
      {
        file_list: [{ file_id: 'f', pdir_key: 'p', file_name: 'a.txt' }],
        download_type: 0,
        file_owner: 3,
        pwd: 'w',
        share_key: 's',
      },
      foreignHead,
    ],
    [
      () => drive().fetchAnnounce(),
      'CloudConfigGet',
      { item: [{ key: 'ZV_SERVICE_TERMS_AGREED' }] },
      null,
    ],
    [() => drive().fetchShareRecord('s'), 'ZyvoShareGetRecord', { share_key: 's' }, null],
    [
      () =>
        drive().getDocPreviewUrl({
          name: 'SafeBoxFileDocPreview',
          file_id: 'f',
          pdir_key: 'p',
          safe_token: 't',
        }),
      'SafeBoxFileDocPreview',
      { safe_req: { file_id: 'f', pdir_key: 'p' }, safe_token: 't' },
    ],
    [
      () =>
        drive().getDocPreviewUrl({
          name: 'ZyvoTeamFileDocDownloadAbs',
          file_id: 'f',
          pdir_key: 'p',
          extReqHead: { buss_type: 9 },
        }),
      'ZyvoTeamFileDocDownloadAbs',
      { file_id: 'f', pdir_key: 'p', owner: undefined },
      { buss_type: 9 },
    ],
    [() => drive().moveFileToSafeBox({ fileNodes }), 'SafeBoxMoveIn', fullItems],
    [
      () =>
        drive().moveFileOutFromSafeBox({
          fileNodes,
          srcPdirKey: 's',
          dstPdirKey: 'd',
          dstPPdirKey: 'dd',
          safeToken: 't',
        }),
      'SafeBoxMoveOut',
      {
        safe_req: {
          ...fullItems,
          src_pdir_key: 's',
          dst_pdir_key: 'd',
          src_ppdir_key: '',
          dst_ppdir_key: 'dd',
        },
        safe_token: 't',
      },
    ],
    [
      () =>
        drive().fetchLibNewPageList({
          libId: 1,
          suffixList: { groupId: 3 },
          loadParams: { ...loadParams, localVersion: 'v' },
        }),
      'LibNewPageListGet',
      {
        lib_id: 1,
        local_version: 'v',
        change_mark: '',
        count: 100,
        group_id: 3,
        sort_type: 2,
        is_desc_order: true,
      },
    ],
    [
      () => share().renameShareDir({ dirKey: 'g', owner, dirName: 'n' }),
      'ShareDirDirModify',
      { dir_key: 'g', owner, dir_name: 'n', dir_desc: '', dir_type: 0 },
    ],
    [
      () => share().openShare({ shareKey: 's', sharePwd: 'w' }),
      'ZyvoShareView',
      { share_key: 's', share_pwd: 'w' },
      foreignHead,
    ],
    [
      () =>
        share().renameShareDirFile({
          ppdirKey: '1',
          pdirKey: '2',
          modifyType: 1,
          dstFileName: 'n',
          srcFileName: 'o',
          owner,
          dirKey: 'd',
          fileId: 'f',
        }),
      'ShareDirFileModify',
      {
        ppdir_key: '1',
        pdir_key: '2',
        modify_type: 1,
        dst_filename: 'n',
        src_filename: 'o',
        owner,
        dir_key: 'd',
      },
    ],
    [
      () => indepPwdServices('PERSON').verifyPwd({ pwd: 'm' }),
      'PwdVerify',
      { pwd_md5: 'm', is_get_pwd_token: false },
      { zyvo_team_info: {} },
    ],
  ])('%s', async (call, name, data, head = ownHead) => {
    await call();
    const [request] = sent();
    expect([request.name, request.data, request.extReqHead ?? null]).toStrictEqual([
      name,
      data,
      head,
    ]);
  });
});

describe('typed calls', () => {
  it.each<[() => unknown, string, ...unknown[]]>([
    [
      () => drive().createDir({ dirName: 'n', createType: 0 }),
      'createDirReqRsp',
      {
        pdir_key: '',
        ppdir_key: '',
        dir_name: 'n',
        file_exist_option: 2,
        create_type: 1,
        ext_info: { batch_id: '' },
      },
    ],
    [() => drive().removeDirFile({ fileNodes }), 'deleteDirFile', [dirItem], [fileItem]],
    [
      () => drive().moveDirFile({ fileNodes, srcPdirKey: 's', dstPdirKey: 'd' }),
      'moveDirFile',
      [dirItem],
      [fileItem],
      's',
      'd',
    ],
    [
      () => drive().fetchPackDownloadDirFileInfo({ fileNodes }),
      'checkPackageDownloadFiles',
      {
        pdir_list: [{ pdir_key: 'p', dir_list: [dirItem], file_list: [fileItem] }],
        zip_filename: 'a等2个文件',
      },
    ],
    [
      () => drive().restoreRecycleDirFile({ fileNodes: [file], batchId: 'b' }),
      'restoreRecycleItem',
      {
        dir_list: [],
        file_list: [
          { recycle_file_id: 'f', recycle_filename: 'a.txt', team_info: undefined, batch_id: 'b' },
        ],
        dst_ppdir_key: '',
        dst_pdir_key: '',
      },
    ],
    [
      () => share().shareDirFile({ fileNodes: [folder, file] }),
      'addShareLink',
      { share_name: 'A等2个文件(夹)', dir_list: [dirItem], file_list: [fileItem], node_list: [] },
    ],
    [
      () => search().searchByKeyword({ keyword: 'k', type: 1, location: 0 }),
      'fileSearchbyKeyWord',
      'k',
      undefined,
      1,
      undefined,
      0,
    ],
  ])('%s calls %s', async (call, member, ...args) => {
    useBridge({ [`sdk.disk.${member}`]: () => Promise.resolve({}) });
    await call();
    expect(main.calls).toStrictEqual([[`sdk.disk.${member}`, ...args]]);
  });
});

it('takes the safebox for locked by requests that brought its token, and by no others', async () => {
  let locks = 0;
  whenSafeTokenEnds(() => (locks += 1));
  useBridge({ 'relq.invoke': () => Promise.reject({ ret: resultCodes.safeTokenEnded }) });
  // Another machine has moved the item in, and the safebox is open here.
  await expect(drive().fetchDirInfo(['moved in'])).rejects.toBeDefined();
  expect(locks).toBe(0);
  await expect(
    drive().removeSafeBoxDirFile({ fileNodes, safeToken: 'ended' }),
  ).rejects.toBeDefined();
  expect(locks).toBe(1);
});

it('keeps one object for each space, and tells its team in every later head', async () => {
  useBridge({ 'sdk.team.setBuzzType': () => {} });
  const team = diskServices('ZYVO_TEAM');
  expect(diskServices('ZYVO_TEAM')).toBe(team);
  await team.setTeamUin(42);
  team.saveBussType();
  team.saveBussType();
  team.restoreBussType();
  team.restoreBussType();
  await team.clearRecycle();
  expect(main.calls.at(-1)![1]).toMatchObject({
    extReqHead: { buss_type: 10001, zyvo_team_info: { team_uin: 42 } },
  });
});

it('names the team of the moment with a typed call, and none for the own drive', async () => {
  useBridge({ 'sdk.disk.fetchRecycleList': () => Promise.resolve({}) });
  const team = createDiskService({ bussType: 10001, teamUin: 1 });
  await team.setTeamUin(2);
  await team.fetchRecycleList({ loadParams });
  await drive().fetchRecycleList({ loadParams });
  expect(main.calls).toMatchObject([
    ['sdk.inSpace', { bussType: 10001, teamUin: 2 }],
    ['sdk.disk.fetchRecycleList', {}],
    ['sdk.disk.fetchRecycleList', {}],
  ]);
});

it('hands on every answer of a list as a record, and an unreadable one as a failure', () => {
  const then = (received: (answer: object) => void) => {
    for (const str of ['{"dir_key":"early"}', '{"dir_key":"late"}', '{'])
      received({ str, needParse: true });
  };
  useBridge({ 'sdk.disk.fetchDirList': () => ({ then }) });
  const seen: unknown[] = [];
  drive()
    .fetchDirList({ dirKey: 'k' })
    .then(
      ({ dir_key }) => seen.push(dir_key),
      ({ ret }) => seen.push(ret),
    );
  expect(seen).toEqual(['early', 'late', -1]);
});

it('lets no wrong name compile, and no call pass that the test has not named', () => {
  // @ts-expect-error: no such space
  void (() => diskServices('PERSNO'));
  // @ts-expect-error: no such command
  void (() => drive().send('PwdAd'));
  // @ts-expect-error: no such field of the request
  void (() => drive().send('PwdAdd', { pwd: '' }));
  // @ts-expect-error: no such field of the answer
  void (async () => void (await drive().fetchUserInfo()).nickname);
  expect(() => drive().fetchRecycleList({ loadParams })).toThrow('sdk.disk.fetchRecycleList');
});

describe('the prefetch', () => {
  it('answers the user record and the first page once each, and ends with the first miss', async () => {
    const cache = new Map([
      ['2201', '{"uin":7}'],
      ['main010021', JSON.stringify({ str: '{"pdir_key":"main"}', needParse: true })],
    ]);
    let usable = true;
    useBridge({
      'preloadService.getCacheData': (key: string) => cache.get(key),
      'preloadService.clearCacheData': (key: string) => cache.delete(key),
      'sdk.disk.fetchDirFileBatchList': () => Promise.resolve({ str: '{}', needParse: true }),
      'preloadService.getCanUse': () => usable,
      'preloadService.setCanUse': (value: boolean) => (usable = value),
    });
    const service = drive();
    expect(await service.fetchUserInfo()).toEqual({ uin: 7 });
    expect(await service.fetchUserInfo()).toEqual({});
    const list = () => service.fetchDirFileBatchList({ dirKey: 'main', loadParams });
    expect(await list()).toEqual({ pdir_key: 'main' });
    await list();
    cache.set('main010021', '{}');
    await list();
    const listed = main.calls.filter(([member]) => member === 'sdk.disk.fetchDirFileBatchList');
    expect([listed.length, usable]).toEqual([2, false]);
  });
});

describe('answers gathered from many', () => {
  it('reads a folder of a share link until its end, without what is gone', async () => {
    answers.ZyvoShareDirList = [
      { dir_list: [{ dir_key: '1' }, { dir_key: '2', dir_status: 1 }], finish_flag: false },
      { file_list: [{ file_id: '3', file_status: 0 }] },
    ];
    const found = await drive().fetchWholeShareDirInfo('k', 'n', 's');
    expect(found).toEqual({
      dir_list: [{ dir_key: '1' }],
      file_list: [{ file_id: '3', file_status: 0 }],
    });
    expect(sent().map(({ data }) => data)).toMatchObject([
      { start: 0, is_whole: true },
      { start: 500, is_whole: true },
    ]);
  });

  it('asks the service for a path that the local database does not know', async () => {
    answers.LibDirPathGet = [{ items: ['top'] }];
    useBridge({ 'sdk.disk.fetchDirPath': async () => ({ items: [] }) });
    expect(await drive().fetchDirPath({ dirKey: 'k' })).toEqual({ items: ['top'] });
  });
});
