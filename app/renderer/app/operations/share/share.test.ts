// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { store } from '@core/store';
import { startTestWindow } from '@core/testWindow';
import { zvAppealDialog } from '@features/itemNotices';
import { FileNode } from '@shared/model/fileNode';
import { zvToast } from '@shared/ui';
import { saveShared, share } from '.';

const dialogs = vi.hoisted(() => ({
  openShareDialog: vi.fn<() => Promise<void>>(),
  chooseSaveFolder: vi.fn<() => Promise<unknown>>(),
}));
vi.mock('@features/share', async (original) => ({ ...(await original<object>()), ...dialogs }));

let answers: Record<string, () => unknown>;
let sent: { name: string; data: object }[];
let said: unknown[];

beforeEach(() => {
  [answers, sent, said] = [{}, [], []];
  startTestWindow({
    'relq.invoke': async (command: (typeof sent)[number]) => {
      sent.push(command);
      return answers[command.name]?.() ?? {};
    },
  });
  vi.spyOn(store, 'dispatch').mockResolvedValue(undefined);
  for (const kind of ['ok', 'error'] as const) {
    vi.spyOn(zvToast, kind).mockImplementation((text) => void said.push(text));
  }
});
afterEach(() => vi.restoreAllMocks());

const file = new FileNode({ file_id: 'f', filename: 'a.txt', pdir_key: 'p' });
const folder = new FileNode({ dir_key: 'd', dir_name: 'b', pdir_key: 'p' });
const note = { getId: () => 'n', getName: () => 'c', getType: () => 'note', isNote: () => true };
const refusal = (ret: number) => () => Promise.reject({ ret, msg: 'refused' });

it('makes no second link until the dialog of the first is closed', async () => {
  const closed = new Promise<() => void>((opened) =>
    dialogs.openShareDialog.mockImplementationOnce(() => new Promise((close) => opened(close))),
  );
  const first = share([file, folder, note]);
  const close = await closed;
  await share(file);
  expect(sent.map(({ data }) => data)).toMatchObject([
    {
      share_name: 'a.txt等3个文件和笔记',
      note_list: ['n'],
      dir_list: [{ dir_key: 'd' }],
      file_list: [{ file_id: 'f' }],
    },
  ]);
  close();
  await first;
  await share(file);
  expect(sent).toHaveLength(2);
});

it.each([
  [27660, 'appeal'],
  [190049, 'appeal'],
  [28935, 'userInfo/showSpaceDialog'],
  [1020, 'refused'],
])('tells of the refusal %i by %s', async (ret, told) => {
  vi.spyOn(zvAppealDialog, 'show').mockImplementation(async () => void said.push('appeal'));
  vi.spyOn(store, 'dispatch').mockImplementation((async (name: string) =>
    said.push(name)) as never);
  answers.ZyvoShareAddV2 = refusal(ret);
  await share(file);
  expect(said).toEqual([told]);
});

it.each([
  ['ends with the failure of its task', {}, folder, ['refused'], 0],
  ['ends quietly without a folder', {}, undefined, [], 0],
  ["hands the user's own link back unsaved", { is_share_owner: true }, folder, [], 1],
])('saving %s', async (_what, view, chosen, toasts, finishes) => {
  const progress = [() => ({ status: 40 }), refusal(22081)];
  answers = { ZyvoShareView: () => view, ZyvoShareSaveProgressQuery: () => progress.shift()!() };
  dialogs.chooseSaveFolder.mockResolvedValue(chosen);
  const finish = vi.fn();
  await saveShared({ payload: { shareKey: 'key' }, finish });
  expect(said).toEqual(toasts);
  expect(finish).toHaveBeenCalledTimes(finishes);
});
