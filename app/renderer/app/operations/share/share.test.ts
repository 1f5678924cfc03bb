// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { store } from '@core/store';
import { placeIn, startTestWindow } from '@core/testWindow';
import { zvAppealDialog } from '@features/itemNotices';
import { FileNode } from '@shared/model/fileNode';
import { zvToast } from '@shared/ui';
import { saveShared, share } from '.';

/**
 * Vitest lifts `vi.mock` above the imports, so what its factory uses has to be made in
 * `vi.hoisted`. An ordinary constant wouldn't exist yet.
 */
const dialogs = vi.hoisted(() => ({
  openShareDialog: vi.fn<(given: object, mayCome: () => boolean) => Promise<void>>(),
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
      // A command without a prepared answer gets an empty object, so a test names just the answers
      // that it cares about.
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
/**
 * A function, so that the rejection arises when the command is sent. A promise rejected in advance
 * would count as unhandled.
 */
const refusal = (ret: number) => () => Promise.reject({ ret, msg: 'refused' });
const done = () => ({ status: 100 });
const minuteAway = Array.from({ length: 9 }, () => refusal(-101));

it('makes one link for each wish, and shows one after the other to a user who is still there', async () => {
  const open: (() => void)[] = [];
  const hasLeft = placeIn('disk', { isCurrent: () => false });
  // A dialog that may come stays open until the test calls its entry in `open`; one that may not
  // come ends at once.
  dialogs.openShareDialog.mockImplementation(async (_given, mayCome) => {
    if (mayCome()) await new Promise<void>((close) => open.push(close));
  });
  const wishes = [share([file, folder, note], placeIn()), share(file, placeIn())];
  // The third wish equals the second and shares its request, and the fourth comes from a place
  // that the user has left. Four wishes therefore send three requests and open two dialogs, and
  // the link without a dialog is told of by a toast.
  wishes.push(share(file, placeIn()), share(folder, hasLeft));
  await vi.waitFor(() => expect(open).toHaveLength(1));
  expect(sent.map(({ data }) => data)).toMatchObject([
    {
      share_name: 'a.txt等3个文件和笔记',
      note_list: ['n'],
      dir_list: [{ dir_key: 'd' }],
      file_list: [{ file_id: 'f' }],
    },
    { share_name: 'a.txt' },
    { share_name: 'b' },
  ]);
  open[0]!();
  await vi.waitFor(() => expect(open).toHaveLength(2));
  open[1]!();
  await Promise.all(wishes);
  expect(open).toHaveLength(2);
  expect(said).toEqual(['链接已创建，可在“分享链接”中查看']);
});

it.each([
  [27660, 'appeal'],
  [190049, 'appeal'],
  [1020, 'refused'],
])('tells of the refusal %i by %s', async (ret, told) => {
  vi.spyOn(zvAppealDialog, 'show').mockImplementation(async () => void said.push('appeal'));
  // Dispatched actions land in `said` as well, so the expectation also shows that the refusal set
  // off none of them.
  vi.spyOn(store, 'dispatch').mockImplementation((async (name: string) =>
    said.push(name)) as never);
  answers.ZyvoShareAddV2 = refusal(ret);
  await share(file, placeIn());
  expect(said).toEqual([told]);
});

// The last column holds the progress answers after the first. Rows without it get a refusal, which
// the last two rows never reach, since they copy nothing.
it.each([
  ['ends with the failure of its task', {}, folder, ['refused'], 0],
  ['outlasts a minute without the service', {}, folder, ['转存成功'], 1, [...minuteAway, done]],
  ['ends quietly without a folder', {}, undefined, [], 0],
  ["hands the user's own link back unsaved", { is_share_owner: true }, folder, [], 1],
])('saving %s', async (_what, view, chosen, toasts, finishes, end = [refusal(22081)]) => {
  // The first answer says 40, so `copyInto` has to pause and ask again before it meets the row's
  // end.
  const progress = [() => ({ status: 40 }), ...end];
  answers = { ZyvoShareView: () => view, ZyvoShareSaveProgressQuery: () => progress.shift()!() };
  dialogs.chooseSaveFolder.mockResolvedValue(chosen);
  const finish = vi.fn();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  let isOver = false;
  void saveShared({ payload: { shareKey: 'key' }, finish }).then(() => (isOver = true));
  // The pauses between the questions run on fake time, so the clock is pushed on until the promise
  // has settled.
  while (!isOver) await vi.advanceTimersByTimeAsync(1000);
  expect(said).toEqual(toasts);
  expect(finish).toHaveBeenCalledTimes(finishes);
});

it.each([
  ['was given up', undefined, done, []],
  ['was refused', folder, refusal(22081), ['refused']],
  ['has come', folder, done, ['转存成功']],
])(
  'asks once about a link that is followed again meanwhile, and anew once it %s',
  async (...row) => {
    const [, chosen, end, toasts] = row;
    answers = { ZyvoShareSaveProgressQuery: end };
    const choose: ((folder?: FileNode) => void)[] = [];
    dialogs.chooseSaveFolder.mockImplementation(() => new Promise((finish) => choose.push(finish)));
    const follow = () => saveShared({ payload: { shareKey: 'again' } });
    // The second round shows that the key was released however the first one ended; if it had
    // stayed in `underWay`, no second question would come.
    for (const questions of [1, 2]) {
      const first = follow();
      await vi.waitFor(() => expect(choose).toHaveLength(questions));
      // Resolves while the first is still waiting for a folder, because `saveLink` returns at once
      // for a key under way.
      await follow();
      choose.at(-1)!(chosen);
      await first;
      expect(choose).toHaveLength(questions);
    }
    expect(said).toEqual([...toasts, ...toasts]);
  },
);
