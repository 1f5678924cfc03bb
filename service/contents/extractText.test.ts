/*
 * Checks which words are drawn from plain texts, office documents and tables, so that a search
 * finds what people see in them. Some tests read whole files, either samples or ones written to a
 * temporary folder; others give small pieces of XML straight to the functions for words and
 * sheets.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { archive } from '../seed/contents';
import { keywordPattern } from '../store/keywordPattern';
import { extractText } from './extractText';
import { wordsOf } from './officeWords';
import { sheetText, workbookOf } from './sheetText';

function fileOf(content: string | Buffer): string {
  const folder = mkdtempSync(join(tmpdir(), 'texts-'));
  // Works only within a running test, so `fileOf` can't be called while the tests are being set
  // up.
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'document');
  writeFileSync(path, content);
  return path;
}

it('reads the start of a long text, though that ends within a character', async () => {
  // The sign takes 3 bytes in UTF-8. A cut at a million bytes leaves 333,333 whole signs, 999,999
  // bytes, and one byte of the next, which must be dropped without spoiling the rest.
  expect(await extractText(fileOf('云'.repeat(400_000)))).toBe('云'.repeat(333_333));
});

/** As LibreOffice writes them. */
const written = (name: string) => join(import.meta.dirname, '../../tests/samples/written', name);

const contract =
  '采购合同 HT-2026-018 付款期限三十天 盖章 88.50 页眉青山印刷厂 页脚第一联 脚注逾期利息 批注请核对 文本框内加急';
const budget = '年度预算 合同号 202603180001 ¥1,280,000.00 1280000 2026年3月18日 6.5% 批注已付款';
it.each([
  ['contract.docx', contract],
  ['contract.odt', contract],
  ['budget.xlsx', budget],
  ['budget.ods', budget],
  ['talk.pptx', '季度汇报 备注先谈利润'],
  ['talk.odp', '季度汇报 备注先谈利润'],
])('reads in %s what people see there', async (name, seen) => {
  const text = await extractText(written(name));
  // Each word is looked for by itself, so order and separators are free, and a failure names the
  // missing words.
  expect(seen.split(' ').filter((each) => !text.includes(each))).toEqual([]);
  // The last alternative matches when the word of the text box occurs twice, so it must be read
  // once only.
  expect(text).not.toMatch(/作废条款|<number>|加急[^]*加急/);
});

it('shows numbers by their formats, and counts days as the workbook does', () => {
  // A cell's `s` counts the entries of `cellXfs` from 0. The one in `cellStyleXfs` must not be
  // counted, or every style would shift by one.
  const styles = `<numFmts><numFmt numFmtId="164" formatCode="&quot;HT-&quot;00000"/></numFmts>
    <cellStyleXfs><xf numFmtId="9"/></cellStyleXfs>
    <cellXfs><xf numFmtId="0"/><xf numFmtId="164"/><xf numFmtId="31"/><xf numFmtId="4"/></cellXfs>`;
  // The empty `<si/>` still takes index 0, so the sign has index 1. Index 7, used in the sheet
  // below, doesn't exist and gives an empty cell.
  const book = (head: string) => workbookOf('<si/><si><t>甲</t></si>', styles, head);
  const cells = (number: string) =>
    [0, 1, 2, 3].map((style) => `<c s="${style}"><v>${number}</v></c>`).join('');
  const sheet = `<row>${cells('44629')}<c t="s"><v>1</v></c><c t="s"><v>7</v></c></row>`;
  const rows = (head: string) => sheetText(sheet, book(head), 99).split('\t');
  expect(rows('')).toEqual(['44629', 'HT-44629', '2022年3月9日', '44,629.00', '甲', '', '\n']);
  // The same number counted from 1904 lies 1462 days later than in the usual count.
  expect(rows('<workbookPr date1904="1"/>')[2]).toBe('2026年3月10日');
});

it('finds the last words of a workbook whose rows are cut', async () => {
  // No cell refers to the shared string, so it can't come from the rows, however many of them are
  // read.
  const rows = Array.from({ length: 60_000 }, (_, row) => `<row><c><v>${row}.25</v></c></row>`);
  const path = fileOf(
    await archive({
      'xl/worksheets/sheet1.xml': Buffer.from(rows.join('')),
      'xl/sharedStrings.xml': Buffer.from('<si><t>末尾</t></si>'),
    }),
  );
  expect(await extractText(path)).toContain('末尾');
});

it.each([
  ['office', '<w:tc><w:p><w:t>项目</w:t></w:p></w:tc>', '<w:tc><w:p><w:t>金额</w:t></w:p></w:tc>'],
  [
    'openDocument',
    '<table:table-cell><text:p>项目</text:p></table:table-cell>',
    '<table:table-cell><text:p>金额</text:p></table:table-cell>',
  ],
] as const)('reads no word across the cells of a table of kind %s', (format, ...cells) => {
  // The pattern is the search's own, so whatever `wordsOf` puts between two cells must be enough
  // to stop it.
  expect(wordsOf(cells.join(''), format)).not.toMatch(keywordPattern('项目金额'));
});

it('gets past a flood of tags that are never closed', () => {
  // A reader that looked for an end from each of the million open tags would need time growing
  // with the square of their number.
  const xml = `<w:t xml:space="preserve">a &amp; b</w:t></w:p>${'<t '.repeat(1_000_000)}`;
  expect(wordsOf(xml)).toBe('a & b\n');
});
