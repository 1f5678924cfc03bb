/*
 * Orders conversions through the service's commands, as a client does, and reads the resulting
 * documents back. The answer to an order carries the task's id and goes unchanged into the
 * polling, whose last status and file key lead to the stored content. The tests share one service,
 * one user and one report, so documents of earlier tests are still in the folder when later ones
 * look.
 */
import mammoth from 'mammoth';
import readExcelFile from 'read-excel-file/node';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { resultCodes } from '@protocol';
import { pdfWithoutFont, printedPdf, REPORT } from '@tests/samples/pdfs';
import { extractText } from '../contents/extractText';
import { Readers, Unreadable } from '../readers';
import { startTestService, type TestService, type TestUser } from '../testing';

// The polling has no limit of its own, so this is what ends a test whose task hangs.
vi.setConfig({ testTimeout: 180_000 });

/**
 * Positions in the service's list of kinds: docx, xlsx, pptx.
 */
const [WORD, EXCEL, SLIDES] = [0, 1, 2];
const PARAGRAPH = '一车白马长风西行见青山大水门前黄龙飞。';
let service: TestService;
let user: TestUser;
let report: string;

beforeAll(async () => {
  service = await startTestService();
  user = await service.addUser('mira');
  report = service.addFile(user.mainFolder, 'report.pdf', await printedPdf(REPORT)).key;
});
afterAll(() => service.remove());

async function start(file_id: string, filename: string, convert_type: number) {
  return user.command('PdfConvertOffice', { file_item: { file_id, filename }, convert_type });
}

async function end(task: { task_id?: string }) {
  // A running task reports 10 to 99, so this goes on until 100, -1 or -2. A missing status counts
  // as 0 and ends it, too.
  for (;;) {
    const { status = 0, file_id } = await user.command('PdfConvertProgress', task);
    if (status <= 0 || status === 100) return { status, file_id };
  }
}

async function convert(...order: Parameters<typeof start>) {
  const { file_id } = await end(await start(...order));
  const { name, sha } = service.store.files.byKey(file_id!)!;
  return { name, path: service.contentPath(sha) };
}

const names = () =>
  service.store.files
    .list(service.store.folders.byKey(user.mainFolder)!.id)
    .map(({ name }) => name);

it('makes a Word document whose broken lines are paragraphs again, and numbers a taken name', async () => {
  // Takes the name that the conversion would give its document.
  service.addFile(user.mainFolder, 'report.docx');
  const { name, path } = await convert(report, 'report', WORD);
  expect(name).toBe('report(1).docx');
  expect((await mammoth.extractRawText({ path })).value.split(/\n+/).filter(Boolean)).toEqual([
    '用户手册 Quarterly report',
    PARAGRAPH,
    '名称\t备注\t数量',
    'apple pie\t12',
    '=1+1\t<b> &\t007',
  ]);
});

it('makes a workbook with the cells of a table in their columns', async () => {
  const { path } = await convert(report, 'report', EXCEL);
  const [first, second] = await readExcelFile(path);
  expect(first.data.flat().join('')).toBe(`用户手册 Quarterly report${PARAGRAPH}`);
  // The missing cell holds its column as null, 12 is a number, and 007 stays text because a number
  // would lose its zeros.
  expect(second.data).toEqual([
    ['名称', '备注', '数量'],
    ['apple pie', null, 12],
    ['=1+1', '<b> &', '007'],
  ]);
});

it('makes slides', async () => {
  const { path } = await convert(report, 'report', SLIDES);
  const text = (await extractText(path)).replaceAll('\n', '');
  expect(text).toBe(`用户手册 Quarterly report${PARAGRAPH}名称备注数量apple pie12=1+1<b> &007`);
});

it.each([
  ['damaged', Buffer.from('%PDF-1.4 and nothing more')],
  ['without text', pdfWithoutFont('')],
])('fails for a PDF that is %s', async (name, content) => {
  const { key } = service.addFile(user.mainFolder, `${name}.pdf`, content);
  expect((await end(await start(key, name, WORD))).status).toBe(-1);
  expect(names()).not.toContain(`${name}.docx`);
});

it('says that a PDF takes too much, and not that it is damaged', async () => {
  // Only the next read fails. Its flag makes the polling reject with a code of its own instead of
  // answering -1.
  vi.spyOn(Readers.prototype, 'read').mockRejectedValueOnce(new Unreadable('late', true));
  await expect(start(report, 'large', WORD).then(end)).rejects.toMatchObject({
    ret: resultCodes.pdfExcessive,
  });
});

it.each(['running', 'just ended'])(
  'leaves no document of a conversion stopped when %s',
  async (state) => {
    const task = await start(report, 'stopped', WORD);
    if (state === 'just ended') await end(task);
    await user.command('PdfConvertTerminate', task);
    expect((await end(task)).status).toBe(-2);
    // A whole conversion passes first, so that a stopped one that still ran would have had time to
    // leave its document.
    await convert(report, 'later', WORD);
    expect(names()).not.toContain('stopped.docx');
  },
);
