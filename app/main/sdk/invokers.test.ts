import { describe, expect, it, vi } from 'vitest';
import { loadCoreSdk, type CoreSdk, type NativeRecord } from '@native/api/core';
import { PreloadService } from '../preload';
import {
  DiskInvoker,
  NoteInvoker,
  SDKRequest,
  SdkReadbale,
  TeamInvoker,
  UserInvoker,
  type RelqRequest,
} from './index';

const { messages } = loadCoreSdk();
const LOCAL = 1;
const SERVER = 2;

type Answer = [code: number | string, ...results: unknown[]];

/** A core SDK whose operations answer as they are told, one after the other. */
function requestOver(operations: Record<string, Answer[]>) {
  const calls: unknown[][] = [];
  const core = Object.fromEntries(
    Object.entries(operations).map(([name, answers]) => [
      name,
      (...args: unknown[]) => {
        const done = args.pop() as (...answer: Answer) => void;
        calls.push([name, ...args]);
        for (const answer of answers) done(...answer);
      },
    ]),
  );
  const settings = { getErrCodeInfo: (code: number) => `text of ${code}` };
  return {
    calls,
    request: new SDKRequest({ ...settings, ...core } as unknown as CoreSdk, ''),
  };
}

const file = (filename: string) => new messages.FileItem({ file_id: filename, filename });
const note = (id: number, group_id: number, note_mtime: number) =>
  new messages.NoteItem({ note_basic_info: { note_id: `${id}`, group_id, note_mtime } });

describe('requests', () => {
  it('take the code 0 as a text, too, and turn others into records', async () => {
    const { request } = requestOver({
      good: [['0', 1, 2]],
      bad: [['7']],
      twice: [
        [0, 1],
        [0, 2],
      ],
    });
    expect(await request.invoke('good')).toEqual([1, 2]);
    await expect(request.invoke('bad')).rejects.toEqual({ ret: 7, msg: 'text of 7', from: 'bad' });
    await expect(request.invoke('none')).rejects.toThrow('method: none not exists');
    const received = vi.fn();
    request.invokeCallback('twice', received);
    expect(received.mock.calls).toEqual([
      [null, [1]],
      [null, [2]],
    ]);
  });
});

describe('lists', () => {
  const answers = (...lists: [string[], boolean, number][]): Answer[] =>
    lists.map(([names, finished, source]) => [0, [], names.map(file), finished, source]);

  it.each([
    {
      what: 'the first early answer that holds something and every final one',
      args: [] as boolean[],
      expected: [['a'], ['c'], []],
    },
    {
      what: 'every answer when asked to',
      args: [true, true],
      expected: [[], ['a'], ['b'], ['c'], []],
    },
    { what: 'every answer without greed', args: [false], expected: [[], ['a'], ['b'], ['c'], []] },
  ])('deliver $what', async ({ args, expected }) => {
    const { request } = requestOver({
      fetchDirFileList: answers(
        [[], false, LOCAL],
        [['a'], true, LOCAL],
        [['b'], false, SERVER],
        [['c'], true, SERVER],
        [[], true, SERVER],
      ),
    });
    const disk = new DiskInvoker(request, { set: async () => {} });
    const received: unknown[] = [];
    disk
      .fetchDirFileListGreedy('d', ...args)
      .then(({ file_list }) => received.push(file_list.map((item: NativeRecord) => item.filename)));
    await vi.waitFor(() => expect(received).toEqual(expected));
  });
});

describe('download addresses', () => {
  it('are handed out once their cookie is stored', async () => {
    const address = { https_server_name: 'files.example', cookie_value: 'v', download_url: 'u' };
    const answer = new messages.DiskFileBatchDownloadMsgRsp({ file_list: [address] });
    const { request } = requestOver({ checkDownloadFile: [[0, answer]] });
    const set = vi.fn(async () => {});
    const disk = new DiskInvoker(request, { set });
    const files = [{ file_id: '1' }, { file_id: '2' }];
    expect(await disk.checkDownloadFileList(0, files)).toEqual({ file_list: [[address, address]] });
    expect(set).toHaveBeenCalledWith({
      name: 'Vantor5K',
      value: 'v',
      url: 'https://files.example',
      secure: true,
      sameSite: 'no_restriction',
    });
  });
});

it('notes are those of the final answer, of one group, the latest first', async () => {
  const notes = [note(1, 5, 10), note(2, 6, 30), note(3, 5, 20)];
  const { request } = requestOver({
    fetchNoteList: [
      [0, [], true, LOCAL],
      [0, notes, true, SERVER],
    ],
  });
  const ids = async (groupId: number | string, orderType?: number) => {
    const list = await new NoteInvoker(request).fetchNoteList(groupId, 20, 20, orderType);
    return list.items.map((item) => item.note_basic_info?.note_id);
  };
  expect(await ids(0)).toEqual(['2', '3', '1']);
  expect(await ids('5')).toEqual(['3', '1']);
  expect(await ids(5, 1)).toEqual(['1', '3']);
});

describe('team spaces', () => {
  it('are set once, and again after a failure', async () => {
    const { request, calls } = requestOver({ setTeamUin: [[3]] });
    const team = new TeamInvoker(request);
    await expect(team.setTeamUin(8)).rejects.toMatchObject({ ret: 3 });
    await expect(team.setTeamUin(8)).rejects.toMatchObject({ ret: 3 });
    expect(calls).toHaveLength(2);
  });

  it('add members whatever the request says', async () => {
    const { request, calls } = requestOver({ operateTeamGroupMember: [[0]] });
    await new TeamInvoker(request).addTeamGroupMember({ op_type: 2, member_group_id: 4 });
    const message = calls[0][1] as NativeRecord;
    expect(message.toJsObject()).toEqual({ op_type: 1, member_group_id: 4 });
  });
});

it('the ticket of the chat app is for Tolli accounts only', async () => {
  const { request, calls } = requestOver({ fetchTlLoginTicket: [[0, 't', 1]] });
  await expect(new UserInvoker(request).fetchTlLoginTicket()).rejects.toEqual({
    ret: -1,
    msg: '非Tolli登陆',
    from: 'fetchTlLoginTicket',
  });
  expect(calls).toEqual([]);
});

it.each([
  { answers: ['early', 'final', 'later'], kept: '"final"' },
  { answers: ['final'], kept: undefined },
])('the prefetch keeps the second of $answers', async ({ answers, kept }) => {
  const page = new SdkReadbale<never>();
  for (const answer of answers) page.setValue(answer as never);
  const preload = new PreloadService();
  const relq = { invoke: async () => ({ main_dir_key: 'abc' }) };
  await preload.startPreload(2, relq as unknown as RelqRequest, {
    fetchDirFileBatchList: () => page,
  });
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(preload.getCacheData('2201')).toBe('{"main_dir_key":"abc"}');
  expect(preload.getCacheData('abc010021')).toBe(kept);
});

it('the prefetch keeps no answer that comes after the window has asked for itself', async () => {
  const preload = new PreloadService();
  const relq = { invoke: async () => ({ main_dir_key: 'abc' }) };
  const loading = preload.startPreload(2, relq as unknown as RelqRequest, {
    fetchDirFileBatchList: () => new SdkReadbale<never>(),
  });
  expect(preload.getCacheData('2201')).toBeUndefined();
  await loading;
  expect(preload.getCacheData('2201')).toBeUndefined();
});
