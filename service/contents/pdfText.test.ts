/*
 * Searches for words inside PDFs through the service's own command, as a user would. One service,
 * with one user and three files, is set up before the cases and shared by them; they only search.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { pdfWithoutFont, printedPdf, REPORT } from '@tests/samples/pdfs';
import { startTestService, type TestService, type TestUser } from '../testing';

const IN_TEXTS = 10;
let service: TestService;
let user: TestUser;

beforeAll(async () => {
  service = await startTestService();
  user = await service.addUser('mira');
  service.addFile(user.mainFolder, 'printed.pdf', await printedPdf(REPORT));
  service.addFile(user.mainFolder, 'old.pdf', pdfWithoutFont('合同条款'));
  // Begins like a PDF, so its bytes are never read as plain text: "apple pie" must lead to
  // printed.pdf alone.
  service.addFile(user.mainFolder, 'damaged.pdf', Buffer.from('%PDF-1.4 apple pie'));
});
afterAll(() => service.remove());

it.each([
  ['用户手册 quarterly', 'printed.pdf'],
  ['一车白马长风西行见青山大水门前黄龙飞', 'printed.pdf'],
  ['apple pie', 'printed.pdf'],
  ['合同条款', 'old.pdf'],
])('the search finds "%s" in %s', async (keyword, name) => {
  const search = async () => {
    const answer = await user.command('FileSearchbyKeyWord', { keyword, type: IN_TEXTS });
    return answer.search_result_list?.map((hit) => hit.file_item?.filename);
  };
  // Asks again until the list holds exactly this name; a further hit fails too.
  await expect.poll(search, { timeout: 50_000 }).toEqual([name]);
});
