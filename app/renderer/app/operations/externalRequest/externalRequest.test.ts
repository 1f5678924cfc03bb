// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resultCodes } from '@protocol/resultCodes';
import type { FileNode } from '@shared/model/fileNode';

/**
 * Fake service answers, keyed by request name; each gets the request's data.
 */
type Answers = Record<string, (data: Record<string, string>) => unknown>;

const film = (file_id: string) => ({ file_id, pdir_key: 'top', filename: `${file_id}.mp4` });
const refuse = () => Promise.reject({ ret: 1, msg: 'refused' });
/**
 * The configuration under which shares are saved before playing.
 */
const saving = () => ({ key_value_info: { items: [{ key: 'VideoJumpSaveShare', value: '1' }] } });

let answers: Answers;
/**
 * Collects emitted actions and error messages in one list, in order, so a test that expects one
 * entry also proves that nothing else happened.
 */
let done: unknown[][];
let ask: (type: string, payload: unknown) => void;

beforeEach(async () => {
  // The window remembers what the service's configuration said.
  vi.resetModules();
  // Cleared for each test; a test may fill answers later, because the fake looks them up at each
  // request.
  [answers, done] = [{}, []];
  // Imported after the reset, so that the window, the store and the emitter are the same fresh
  // instances that the tested code uses.
  const { startTestWindow } = await import('@core/testWindow');
  // A request without a fake answer gets an empty object, which the code reads as no data.
  startTestWindow({
    'relq.invoke': async ({ name, data }: { name: string; data: Record<string, string> }) =>
      answers[name]?.(data) ?? {},
  });
  const { store } = await import('@core/store');
  store.registerModule('nav', { state: { curModAlias: 'disk' } } as never);
  const { emitter } = await import('@core/emitter');
  const { zvToast } = await import('@shared/ui');
  const { handleExternalProtocolRequest } = await import('.');
  emitter.on('operator:action', (...args) => void done.push(args));
  vi.spyOn(zvToast, 'error').mockImplementation((text) => void done.push([text]));
  ask = (type, payload) =>
    handleExternalProtocolRequest({ type: `EXTERNAL_REQUEST_${type}`, payload });
});
afterEach(() => vi.restoreAllMocks());

it.each([
  [undefined, '外链解析错误:无效的外链参数'],
  [['good', 'ended'], '外链解析错误:refused'],
])('downloads nothing of the keys %j', async (keys, text) => {
  // The second key is refused after the first has answered. All keys are resolved before the first
  // download starts, so "good" is not downloaded either.
  answers.ClipBoardView = ({ trans_key }) =>
    trans_key === 'good' ? { file_list: [film('a')] } : refuse();
  ask('DOWNLOAD', keys);
  await expect.poll(() => done).toEqual([[text]]);
});

it('asks for the password of a link that this account has not given, and downloads', async () => {
  // Stands for the share being open to this account; the listing is refused until the right
  // password has come in.
  let isInside = false;
  answers = {
    ClipBoardView: () =>
      isInside
        ? { file_list: [film('a')], is_zyvo_share: true, share_key: 'key', pwd: 'abc123' }
        : Promise.reject({ ret: resultCodes.wrongSharePassword, msg: 'closed' }),
    // Assigns and answers at once: "abc123" sets isInside to true and need_pwd to false, so the
    // repeated listing succeeds.
    ZyvoShareView: ({ share_pwd }) => ({ need_pwd: !(isInside = share_pwd === 'abc123') }),
  };
  ask('DOWNLOAD', ['key']);
  const field = () => document.querySelector<HTMLInputElement>('input[type=password]');
  await expect.poll(field).toBeTruthy();
  field()!.value = 'abc123';
  // Setting the value by script fires no event, so the input event is sent by hand before Enter
  // submits.
  field()!.dispatchEvent(new Event('input'));
  field()!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
  await expect.poll(() => done).toMatchObject([['download', [{}], { pwd: 'abc123' }]]);
});

// The three cases are a listed file, an unknown id in the top folder, which falls back to "a", and
// a file below the top, whose keys are passed on as they are.
it.each([
  [{ fileId: 'b' }, { fileId: 'b', pDirKey: 'top' }],
  [
    { fileId: 'gone', pDirKey: 'top' },
    { fileId: 'a', pDirKey: 'top' },
  ],
  [
    { fileId: 'deep', pDirKey: 'below' },
    { fileId: 'deep', pDirKey: 'below' },
  ],
])('plays from a share what %j names, also without a configuration', async (wish, payload) => {
  answers = { DiskConfigGet: refuse, ZyvoShareView: () => ({ file_list: ['a', 'b'].map(film) }) };
  ask('PLAYVIDEO', { shareKey: 'key', ...wish });
  await expect.poll(() => done).toMatchObject([['playShared', { payload }]]);
});

it('has a share saved once where the service wants that, and plays the copy', async () => {
  const { FileNode } = await import('@shared/model/fileNode');
  // With the details refused, the copy has no filename, so isVideo below holds only because the
  // player marks the type itself.
  answers = { DiskConfigGet: saving, DiskFileBatchQuery: refuse };
  ask('PLAYVIDEO', { shareKey: 'key' });
  // No saved copy is on record yet, so the first request is for saving.
  await expect.poll(() => done).toMatchObject([['saveShared', { payload: { shareKey: 'key' } }]]);

  answers.ZyvoShareGetRecord = () => ({ file: { file_id: 'copy', pdir_key: 'mine' } });
  // Takes the saving request off the list and calls its finish by hand, as the end of the copying
  // would.
  const { finish } = done.pop()![1] as { finish(saved: object): void };
  finish({ isMyShare: false, fileList: [new FileNode(film('a'))], shareKey: 'key' });
  const played = () =>
    (done as [string, FileNode][]).map(([name, node]) => [name, node.getId(), node.isVideo()]);
  const once = [
    ['location', 'copy', true],
    ['preview', 'copy', true],
  ];
  await expect.poll(played).toEqual(once);
  // The record now exists, so the second link adds location and preview but no further saveShared.
  ask('PLAYVIDEO', { shareKey: 'key' });
  await expect.poll(played).toEqual([...once, ...once]);
});
