import { deflateSync } from 'node:zlib';
import { chromium } from 'playwright-core';
import { findBrowser } from '@shell/chromium/findBrowser';

/** Two pages: a heading with a paragraph of several lines, and a table. */
export const REPORT = `<html lang="zh-CN"><h1>用户手册 Quarterly report</h1>
  <p style="font-size: 48px">一车白马长风西行见青山大水门前黄龙飞。</p>
  <table style="break-before: page" cellpadding="12">
    <tr><td>名称<td>备注<td>数量
    <tr><td>apple pie<td><td>12
    <tr><td>=1+1<td>&lt;b&gt; &amp;<td>007
  </table>`;

/** The page as the browser prints it. */
export async function printedPdf(markup: string): Promise<Buffer> {
  const browser = await chromium.launch({
    executablePath: process.env.ZYVO_BROWSER || findBrowser(process.env),
  });
  try {
    const page = await browser.newPage();
    await page.setContent(markup);
    return await page.pdf({ format: 'A4', margin: { top: 72, left: 72, right: 72, bottom: 72 } });
  } finally {
    await browser.close();
  }
}

/** A small file, each of whose pages keeps a reader busy for a while. */
export function pdfWithSlowPages(pages: number): Buffer {
  return pdfOf(new Array<number>(pages).fill(0), ['BT /F1 12 Tf ET '.repeat(50_000)]);
}

/** A line on its second page crosses itself so often that it takes minutes to draw. */
export function pdfWithEndlessPage(): Buffer {
  const corners = Array.from(
    { length: 400_000 },
    (_, index) => `${(index * 7919) % 595} ${(index * 104_729) % 842} l`,
  );
  return pdfOf([0, 1, 0], ['0 0 99 99 re f', `0 0 m ${corners.join(' ')} f*`]);
}

/** Each page shows the drawing with that number. */
function pdfOf(pages: number[], drawings: string[]): Buffer {
  const contents = drawings.map((drawing) => deflateSync(drawing));
  const firstPage = 3 + contents.length;
  const kids = pages.map((_, index) => `${index + firstPage} 0 R`);
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${kids.join(' ')}] /Count ${pages.length} >>`,
    ...contents.map(
      (content) =>
        `<< /Length ${content.length} /Filter /FlateDecode >> stream\n${content.toString('latin1')}\nendstream`,
    ),
    ...pages.map(
      (drawing) =>
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents ${drawing + 3} 0 R /Resources << >> >>`,
    ),
  ];
  const body = objects.map((object, index) => `${index + 1} 0 obj ${object} endobj\n`).join('');
  return Buffer.from(`%PDF-1.4\n${body}trailer << /Root 1 0 R >>\n%%EOF\n`, 'latin1');
}

/** Chinese in a font that every viewer is expected to have, as older programs write it. */
export function pdfWithoutFont(text: string): Buffer {
  const codes = Buffer.from(text, 'utf16le').swap16().toString('hex');
  const drawing = `BT /F1 24 Tf 72 700 Td <${codes}> Tj ET`;
  return Buffer.from(`%PDF-1.4
1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R
  /Resources << /Font << /F1 5 0 R >> >> >> endobj
4 0 obj << /Length ${drawing.length} >> stream\n${drawing}\nendstream endobj
5 0 obj << /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H
  /DescendantFonts [<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light
    /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 4 >>
    /FontDescriptor << /Type /FontDescriptor /FontName /STSong-Light /Flags 6 >> >>] >> endobj
trailer << /Root 1 0 R >>
%%EOF
`);
}
