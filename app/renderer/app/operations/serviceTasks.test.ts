// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { emitter } from '@core/emitter';
import { store } from '@core/store';
import { placeIn, startTestWindow } from '@core/testWindow';
import { fileNoticeDialog } from '@features/itemNotices';
import { FileNode } from '@shared/model/fileNode';
import { registerSpace, safeboxSpace } from '@shared/spaces';
import { zvConfirm, zvToast } from '@shared/ui';
import { unpackArchive } from './decompress/unpackArchive';
import { convertPdf } from './pdfTransfer/convertPdf';

type Data = Record<string, string>;

/**
 * Each test sets its own answers by command name; a command without one gets an empty object.
 * `sent` records every command, also those that are refused.
 */
let answers: Record<string, (data: Data) => unknown>;
let sent: { name: string; data: Data }[];
let said: unknown[];

beforeEach(() => {
  // Polling and delays move only when a test advances the clock, so minutes of outage pass at
  // once.
  vi.useFakeTimers();
  [sent, said] = [[], []];
  startTestWindow({
    'relq.invoke': async (command: (typeof sent)[number]) => {
      sent.push(command);
      return answers[command.name]?.(command.data) ?? {};
    },
  });
  // Leaves ample space, so that only a test that lowers the total meets the refusal for lack of
  // it.
  Object.assign(store.state.userInfo, { total_space: 2 ** 40, used_space: 0 });
  vi.spyOn(store, 'dispatch').mockResolvedValue(undefined);
  // Toasts, notices and questions all land in `said`, in order. Comparing the whole list therefore
  // also proves that nothing else was said.
  for (const kind of ['ok', 'error'] as const) {
    vi.spyOn(zvToast, kind).mockImplementation((text) => void said.push(text));
  }
  vi.spyOn(fileNoticeDialog, 'show').mockImplementation(async ({ desc }) => void said.push(desc));
  for (const kind of ['ok', 'info', 'alert'] as const) {
    vi.spyOn(zvConfirm, kind).mockImplementation(({ msg }) => void said.push(msg));
  }
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * The id equals the name, so an id found in a sent command tells which file it was for.
 */
const file = (filename: string, file_size = 1) =>
  new FileNode({ file_id: filename, filename, file_size, pdir_key: 'folder', ppdir_key: 'top' });
/**
 * Looks the dialog up anew each time: null means that none is open.
 */
const box = () => document.querySelector('[role="dialog"]');
const cancel = () => box()!.querySelector('button')!.click();
const dataOf = (wanted: string) =>
  sent.filter(({ name }) => name === wanted).map(({ data }) => data);

describe('unpacking', () => {
  it('cancels only the one on show, and ignores its late answer', async () => {
    let isFinished = false;
    answers = {
      // Gives each task the id of its file, so the cancel command shows which of the two was
      // stopped.
      FilePreviewCompressedFileDecompress: (data) => ({ task_id: data.src_file_id }),
      FilePreviewCompressedFileProgressQuery: async () => {
        // Every progress answer takes 100 ms, which lets a cancel fall while one is still on its
        // way.
        await new Promise((resolve) => setTimeout(resolve, 100));
        return { decompress_status: isFinished ? 0 : 1, decompress_progress: 40 };
      },
    };
    const both = Promise.all([
      unpackArchive(file('a.zip'), placeIn()),
      unpackArchive(file('b.zip'), placeIn()),
    ]);
    await vi.advanceTimersByTimeAsync(2150);
    // The file begun last is on show. Cancelling it brings up the other, whose task has gone on
    // meanwhile.
    expect(box()?.textContent).toMatch(/40%.*b\.zip/);
    cancel();
    await vi.advanceTimersByTimeAsync(0);
    expect(box()?.textContent).toMatch(/40%.*a\.zip/);
    isFinished = true;
    await vi.advanceTimersByTimeAsync(10_000);
    await both;
    expect(dataOf('FilePreviewCompressedFileDecompressCancel')).toEqual([{ task_id: 'b.zip' }]);
    // One success for two files: the cancelled one stays silent although its status would now be
    // finished too.
    expect(said).toEqual(['解压完成']);
    expect(box()).toBeNull();
  });

  it('waits for a service that is away for a while, and tells the libraries of the files', async () => {
    let isAway = true;
    answers = {
      FilePreviewCompressedFileProgressQuery: () =>
        isAway ? Promise.reject({ ret: -101 }) : { decompress_status: 0 },
    };
    const unpacking = unpackArchive(file('a.zip'), placeIn());
    await vi.advanceTimersByTimeAsync(120_000);
    isAway = false;
    await Promise.all([unpacking, vi.advanceTimersByTimeAsync(20_000)]);
    expect(said).toEqual(['解压完成']);
    expect(store.state.control.recentNeedUpdate).toBe(true);
  });

  // The limit itself is still allowed: 2 ** 32 bytes refused with 5 gets the plain text, and one
  // byte more gets the advice to download, with the same code.
  it.each([
    [2 ** 32, 22081, '解压失败，容量不足'],
    [2 ** 32, 5, '解压失败'],
    [2 ** 32 + 1, 5, '暂不支持超过4GB压缩包在线预览，建议下载后用其他方式打开'],
  ])('of %i bytes, refused with %i, says %s', async (size, ret, text) => {
    answers = { FilePreviewCompressedFileProgressQuery: () => Promise.reject({ ret }) };
    await unpackArchive(file('a.zip', size), placeIn());
    expect(said).toEqual([text]);
    expect(box()).toBeNull();
  });
});

describe('converting a PDF', () => {
  const codes = { lost: 5, away: -101 };
  // Twelve refusals in a row with the code for away are survived, while four with the other code
  // end the conversion, so the two are not counted alike.
  const minutesAway = Array.from({ length: 12 }, () => 'away' as const);

  // Each query uses up one status; a name from `codes` rejects with its code, a number is answered
  // as it is.
  function answerWith(...statuses: (number | keyof typeof codes)[]): void {
    answers = {
      PdfConvertOffice: () => ({ task_id: 'task' }),
      PdfConvertProgress() {
        const status = statuses.shift();
        return typeof status === 'string' ? Promise.reject({ ret: codes[status] }) : { status };
      },
    };
  }

  // A 0 before any progress is waited out, but after 35 two of them end it as failed. A single
  // lost answer does no harm. Four times -2 ends it without a word.
  it.each([
    [[0, 'lost', -1, 35, 100], ['转换成功']],
    [[0, 'lost', 35, 0, 0], ['转换失败，无法读取文档']],
    [['lost', 'lost', 'lost', 'lost'], ['转换失败']],
    [[-2, -2, -2, -2], []],
    [[...minutesAway, 100], ['转换成功']],
  ] as const)('after the answers %j says %j', async (statuses, texts) => {
    answerWith(...statuses);
    await Promise.all([
      convertPdf(file('a.pdf'), { ...placeIn(), payload: 'ppt' }),
      vi.advanceTimersByTimeAsync(120_000),
    ]);
    // Every answer was used and none asked for beyond them, so polling stopped exactly at the
    // deciding one.
    expect(dataOf('PdfConvertProgress')).toHaveLength(statuses.length);
    expect(said).toEqual(texts);
    expect(box()).toBeNull();
  });

  it('gives up after one long outage', async () => {
    answerWith();
    // Replaces the list of statuses by an outage without end. Twelve such answers were forgiven
    // above, but eleven minutes of them are not.
    answers.PdfConvertProgress = () => Promise.reject({ ret: codes.away });
    void convertPdf(file('a.pdf'), placeIn());
    await vi.advanceTimersByTimeAsync(11 * 60_000);
    expect(said).toEqual(['转换失败']);
  });

  it('opens the document by the name that it has got', async () => {
    answerWith(100);
    // The name differs from the plain a.docx, so finding it below proves that it came from this
    // query.
    answers.DiskFileBatchQuery = () => ({ file_list: [{ filename: 'a(1).docx' }] });
    await convertPdf(file('a.pdf'), placeIn());
    // Spied on only now, so that the last call is the one made by the button of the success
    // message.
    const emit = vi.spyOn(emitter, 'emit');
    void vi.mocked(zvConfirm.ok).mock.lastCall![0].ok!();
    expect((emit.mock.lastCall as [string, string, FileNode])[2].getName()).toBe('a(1).docx');
  });

  it.each([
    [[10, 100], '转换成功'],
    [[10, 0, 0], '转换失败'],
  ])('names and offers nothing of a locked safebox after %j', async (statuses, text) => {
    answerWith(...statuses);
    registerSpace('safebox', () => safeboxSpace({ get: () => 'token', renew: () => {} }));
    const converting = convertPdf(file('a.pdf'), placeIn('safebox'));
    await vi.advanceTimersByTimeAsync(1000);
    expect(box()?.textContent).toContain('a.docx');
    // Closes the safebox in the middle of the conversion. The dialog, which shows the file's name,
    // must go at once, while the work runs on and ends in a bare toast.
    emitter.emit('safebox:closed');
    expect(box()).toBeNull();
    await Promise.all([converting, vi.advanceTimersByTimeAsync(10_000)]);
    expect(said).toEqual([text]);
    expect(zvConfirm.ok).not.toHaveBeenCalled();
    expect(zvConfirm.alert).not.toHaveBeenCalled();
  });

  // The cancel comes at 1000 ms. With 0 the task id is known by then; with 3000 it is still to
  // come, and the terminate command has to wait for it.
  it.each([0, 3000])('can be cancelled when its order is taken after %i ms', async (time) => {
    answerWith(9, 10, 100);
    const order = answers.PdfConvertOffice!;
    answers.PdfConvertOffice = async (data) => {
      await new Promise((resolve) => setTimeout(resolve, time));
      return order(data);
    };
    const converting = convertPdf(file('a.PDF'), { ...placeIn(), payload: 'excel' });
    await vi.advanceTimersByTimeAsync(1000);
    // The ending in capitals stays in the name: a.PDF becomes a.PDF.xlsx, whereas a.pdf became
    // a.docx above.
    expect(box()?.textContent).toContain('a.PDF.xlsx');
    cancel();
    expect(box()).toBeNull();
    await Promise.all([converting, vi.advanceTimersByTimeAsync(3000)]);
    expect(dataOf('PdfConvertTerminate')).toEqual([{ task_id: 'task' }]);
    expect(said).toEqual([]);
  });

  // 200 * 2 ** 20 is 209715200 bytes, the first size that is too large. One byte less passes that
  // check and fails on the 1000 bytes of total space instead.
  it.each([
    [200 * 2 ** 20, '转换失败，文件过大'],
    [200 * 2 ** 20 - 1, '转换失败，容量不足'],
  ])('refuses %i bytes: %s', async (size, text) => {
    Object.assign(store.state.userInfo, { total_space: 1000 });
    await convertPdf(file('a.pdf', size), { ...placeIn(), payload: 'word' });
    // Both refusals come before any command is sent.
    expect([said, sent]).toEqual([[text], []]);
  });
});

it.each([
  ['FilePreviewCompressedFileDecompressCancel', 'a.zip', unpackArchive],
  ['PdfConvertTerminate', 'a.pdf', convertPdf],
] as const)(
  'brings %s to a service that was away when the user cancelled',
  async (name, item, begin) => {
    let isAway = false;
    const unlessAway = (answer: object) => () => (isAway ? Promise.reject({ ret: -101 }) : answer);
    // Counts only the cancels that reach the service. Ending at 1 shows that the cancel is tried
    // again after the outage, and not repeated once it has been taken.
    let heard = 0;
    answers = {
      PdfConvertOffice: () => ({ task_id: 'task' }),
      FilePreviewCompressedFileDecompress: () => ({ task_id: 'task' }),
      FilePreviewCompressedFileProgressQuery: unlessAway({ decompress_status: 1 }),
      PdfConvertProgress: unlessAway({ status: 10 }),
      [name]: () => (isAway ? Promise.reject({ ret: -101 }) : ((heard += 1), {})),
    };
    void begin(file(item), placeIn());
    await vi.advanceTimersByTimeAsync(3000);
    isAway = true;
    cancel();
    // The outage outlasts the cancel by a minute, so the first attempt is bound to be refused.
    await vi.advanceTimersByTimeAsync(60_000);
    isAway = false;
    await vi.advanceTimersByTimeAsync(60_000);
    expect(heard).toBe(1);
  },
);
