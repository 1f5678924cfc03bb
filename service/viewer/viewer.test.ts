/*
 * Starts a real test service, puts files into the owner's main folder, fetches their pages over
 * HTTP and matches the HTML as text. The service and the owner are made once and shared, so files
 * of earlier tests stay in the folder and each test finds its own by key. The tests follow a
 * document from its page to its download, check that long content is cut without loss, and check
 * who is let in and which library files are served.
 */
import { Document, Packer, Paragraph, TextRun } from 'docx';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { presentation, wordDocument, workbook } from '@tests/samples/officeDocuments';
import { slides } from '../seed/contents';
import { browserCookie, startTestService, type TestService, type TestUser } from '../testing';

let service: TestService;
let owner: TestUser;

beforeAll(async () => {
  service = await startTestService();
  owner = await service.addUser('owner');
});
afterAll(() => service.remove());

/**
 * Without a user the cookie is empty. `fetch` follows redirects, so a visitor who is sent to sign
 * in ends with the login page's response and address.
 */
async function visit(path: string, user?: TestUser): Promise<Response> {
  const headers = { cookie: user ? await browserCookie(service, user) : '' };
  return fetch(service.address + path, { headers });
}

// Each row holds a name, a maker of the bytes and a pattern. The flag `s` lets `.*` run across
// lines, so a pattern also fixes the order in which the parts appear.
it.each([
  [
    'a.docx',
    wordDocument,
    /<h1>季度报告.*<strong>收入增长.*href="https:\/\/zyvo.example\/".*<a>陷阱/s,
  ],
  ['a.xlsx', workbook, /预算.*>0\.3<.*>2026-03-08<.*备注.*第二张表/s],
  ['a.pptx', presentation, /<td>乙.*data:image\/jpeg;base64,\/9j.*第2页.*第9页.*第10页.*第11页/s],
  ['titles.pptx', () => slides({ 标题: ['正文'] }), /<h2>标题<.*<p>正文</s],
  ['utf16.txt', () => Buffer.from('\ufeff<script>中文', 'utf16le'), /&#60;script&#62;中文/],
  ['broken.docx', () => Buffer.from('PK'), /无法预览/],
  ['film.mp4', () => Buffer.from('film'), /<video [^>]*src="[^"]*content[^"]*"/],
  ['old.doc', () => Buffer.from([0xd0, 0xcf, 0x11, 0xe0, 0]), /无法预览/],
])('shows %s with nothing that runs, and offers its download', async (name, make, expected) => {
  const content = await make();
  const file = service.addFile(owner.mainFolder, name, content);
  const page = await (await visit(`/trans?fileId=${file.key}`, owner)).text();
  expect(page).toMatch(expected);
  expect(page).not.toMatch(/<script|javascript:/);

  // The link stands escaped in the HTML, so `&#38;` must become `&` again before it is requested.
  // It begins with the page's own query, which is why it can be put right behind `/trans`.
  const link = /href="([^"]*)"[^>]*>下载/.exec(page)![1].replaceAll('&#38;', '&');
  const download = await visit(`/trans${link}`, owner);
  expect(download.headers.get('content-disposition')).toMatch(/^attachment/);
  expect(Buffer.from(await download.arrayBuffer()).equals(content)).toBe(true);
});

it('gives a long text in pieces that a page can lay out one by one, and loses nothing of it', async () => {
  // The line of emoji is 18,000 UTF-16 units without a break, two to a character, so a cut in the
  // middle of one would spoil the comparison. The many empty lines test the opposite case, and the
  // empty first line shows whether a leading newline survives.
  const text = ['', 'x'.repeat(3998), '😀'.repeat(9000), ...'\n'.repeat(9000), 'end'].join('\n');
  const { key } = service.addFile(owner.mainFolder, 'long.txt', Buffer.from(text));
  const page = await (await visit(`/trans?fileId=${key}`, owner)).text();
  const pieces = [...page.matchAll(/<div>([^]*?)<\/div>/g)].map(([, piece]) => piece!);
  expect(pieces.join('')).toBe(text);
  expect(Math.max(...pieces.map((piece) => piece.length))).toBeLessThan(10_000);
});

it('breaks a paragraph without end, and loses nothing of it', async () => {
  // Seven UTF-16 units repeated 4,000 times make 28,000, so the text fails the limit of 25,000
  // below if it stays in one paragraph.
  const text = 'R&D 😀 '.repeat(4000);
  const children = [new Paragraph({ children: [new TextRun({ text, bold: true })] })];
  const content = await Packer.toBuffer(new Document({ sections: [{ children }] }));
  const { key } = service.addFile(owner.mainFolder, 'long.docx', content);
  const page = await (await visit(`/trans?fileId=${key}`, owner)).text();
  const paragraphs = /<article>([^]*)<\/article>/.exec(page)![1]!.split('</p><p>');
  expect(
    paragraphs
      .join('')
      .replace(/<[^>]*>/g, '')
      .trim(),
  ).toBe(text.replaceAll('&', '&amp;').trim());
  expect(Math.max(...paragraphs.map((paragraph) => paragraph.length))).toBeLessThan(25_000);
});

it('shows a document to nobody who may not read it', async () => {
  const { key } = service.addFile(owner.mainFolder, 'secret.txt', Buffer.from('secret'));
  const stranger = await service.addUser('stranger');
  for (const page of [`/trans?fileId=${key}`, `/office?fid=${key}&share_key=guessed`]) {
    for (const path of [page, `${page}&content`]) {
      for (const user of [undefined, stranger]) {
        const response = await visit(path, user);
        // A redirect to the login page ends well, any other refusal must carry an error status; so
        // `ok` has to agree with whether the visit ended at the login page.
        expect(response.ok).toBe(response.url.includes('/login?'));
        expect(await response.text()).not.toContain('secret');
      }
    }
  }
  // The owner does see the text at the same address, so its absence above comes from the refusal
  // and not from a broken page.
  expect(await (await visit(`/office?fid=${key}`, owner)).text()).toContain('<pre><div>secret');
});

it('hands out no file beside those of the PDF library', async () => {
  expect((await visit('/viewer/cmaps/UniGB-UCS2-H.bcmap')).status).toBe(200);
  // The encoded slash keeps `fetch` from resolving the `..` itself, so the path reaches the
  // service as written.
  for (const path of ['package.json', 'cmaps/..%2fpackage.json', 'cmaps/none.bcmap']) {
    expect((await visit(`/viewer/${path}`)).status).toBe(404);
  }
});
