/*
 * Builds sample files in memory and returns each one as a Buffer, ready to be stored. Word and
 * Excel files share one path: their function writes the XML of its own parts, officeFile adds the
 * package parts that both need, and archive zips them. Slides go through pptxgenjs, pictures
 * through sharp, and the PDF is put together by hand. Only the video needs the disk and another
 * program, ffmpeg.
 */
import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { promisify } from 'node:util';
import sharp from 'sharp';
import { ZipFile } from 'yazl';

/** Contents for a drive to try things out with: real files that their programs open. */

const XML = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';
const SCHEMAS = 'http://schemas.openxmlformats.org';

export function picture(
  format: 'jpeg' | 'png',
  width: number,
  height: number,
  colours: [string, string],
): Promise<Buffer> {
  // The gradient runs from the top left corner to the bottom right one. The colours go in as they
  // stand, so whatever SVG takes as a colour will do, "#93c5fd" as well as "hsl(15, 75%, 72%)".
  const gradient = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <linearGradient id="g" x2="1" y2="1"><stop stop-color="${colours[0]}"/>
    <stop offset="1" stop-color="${colours[1]}"/></linearGradient>
    <rect width="100%" height="100%" fill="url(#g)"/></svg>`;
  return sharp(Buffer.from(gradient)).toFormat(format).toBuffer();
}

export function textDocument(text: string): Promise<Buffer> {
  // The path given first must also be a key of the parts: officeFile points the package's root
  // relationship and its content type at it.
  return officeFile('word/document.xml', 'wordprocessingml.document', {
    'word/document.xml': `<w:document xmlns:w="${SCHEMAS}/wordprocessingml/2006/main"><w:body>
      <w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:body></w:document>`,
  });
}

export function spreadsheet(text: string): Promise<Buffer> {
  const main = `${SCHEMAS}/spreadsheetml/2006/main`;
  // Three names have to agree: r:id "r1" in the workbook, the id in its .rels part, and the target
  // "sheet.xml", which counts from xl/ and so means xl/sheet.xml. An inlineStr cell holds its own
  // text, so no part for shared strings is needed.
  return officeFile('xl/workbook.xml', 'spreadsheetml.sheet', {
    'xl/workbook.xml': `<workbook xmlns="${main}"
      xmlns:r="${SCHEMAS}/officeDocument/2006/relationships">
      <sheets><sheet name="1" sheetId="1" r:id="r1"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relationships('r1', 'worksheet', 'sheet.xml'),
    'xl/sheet.xml': `<worksheet xmlns="${main}"><sheetData><row r="1">
      <c r="A1" t="inlineStr"><is><t>${text}</t></is></c></row></sheetData></worksheet>`,
  });
}

/** Each with its title and the lines below it. */
export async function slides(texts: Record<string, string[]>): Promise<Buffer> {
  // Loaded on the first call, so that importing this module alone doesn't load the library.
  const { default: Presentation } = await import('pptxgenjs');
  const presentation = new Presentation();
  const place = { x: 0.6, w: 8.8 };
  const title = { ...place, name: 'title', type: 'title', y: 0.5, h: 1, fontSize: 32 } as const;
  const body = { ...place, name: 'body', type: 'body', y: 1.7, h: 3.2, fontSize: 20 } as const;
  // The names "title" and "body" are what addText refers to below; place and font size come from
  // these placeholders.
  const objects = [title, body].map((options) => ({ placeholder: { options, text: '' } }));
  presentation.defineSlideMaster({ title: 'page', objects });
  for (const [heading, lines] of Object.entries(texts)) {
    const slide = presentation.addSlide({ masterName: 'page' });
    slide.addText(heading, { placeholder: 'title' });
    slide.addText(lines.join('\n'), { placeholder: 'body' });
  }
  return (await presentation.write({ outputType: 'nodebuffer' })) as Buffer;
}

export function pdf(text: string): Buffer {
  const drawing = `BT /F1 32 Tf 72 700 Td (${text}) Tj ET`;
  // An object's number is its position here plus one, and references such as "4 0 R" rely on it.
  // Moving or inserting an object means renumbering them.
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R ' +
      '/Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${drawing.length} >> stream\n${drawing}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ];
  // Lengths in characters serve as byte offsets, which holds because the file is written as
  // latin1, one byte for each character. The text must therefore stay within Latin-1.
  let file = '%PDF-1.4\n';
  const offsets = objects.map((object, index) => {
    // The first object starts at 9, the length of the header line, which gives the entry
    // "0000000009 00000 n ". With its line break each entry has the 20 bytes that the format
    // demands.
    const offset = file.length;
    file += `${index + 1} 0 obj ${object} endobj\n`;
    return `${String(offset).padStart(10, '0')} 00000 n \n`;
  });
  const size = objects.length + 1;
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${offsets.join('')}`;
  // The table has not been appended to file yet, so file.length is exactly where "xref" will
  // begin.
  const end = `trailer << /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return Buffer.from(file + table + end, 'latin1');
}

export function archive(files: Record<string, Buffer>): Promise<Buffer> {
  const zip = new ZipFile();
  for (const [path, content] of Object.entries(files)) zip.addBuffer(content, path);
  // Without this the output stream would never end, and buffer would wait for good.
  zip.end();
  return buffer(zip.outputStream);
}

/** A few seconds of moving colours. */
export async function video(...more: string[]): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'drive-video-'));
  const path = join(folder, 'video.mp4');
  const source = 'gradients=size=640x360:rate=15:duration=6:speed=0.02';
  // ffmpeg applies options to the file that follows them, so the extra ones stand after the input
  // and before the output path.
  const options = ['-f', 'lavfi', '-i', source, '-pix_fmt', 'yuv420p', ...more, path];
  try {
    await promisify(execFile)('ffmpeg', options, { timeout: 60_000 });
    // The await matters: without it the folder would be removed while the file is still being
    // read.
    return await readFile(path);
  } catch (cause) {
    throw new Error('The sample video needs the program "ffmpeg"', { cause });
  } finally {
    await rm(folder, { recursive: true });
  }
}

function officeFile(main: string, type: string, parts: Record<string, string>): Promise<Buffer> {
  const contentType = `application/vnd.openxmlformats-officedocument.${type}.main+xml`;
  const sheet = 'application/vnd.openxmlformats-officedocument.spreadsheetml.worksheet+xml';
  // Parts ending in .xml count as worksheets unless overridden, so xl/sheet.xml needs no entry of
  // its own and the main part does.
  const all = {
    '[Content_Types].xml': `<Types xmlns="${SCHEMAS}/package/2006/content-types">
      <Default Extension="rels"
        ContentType="application/vnd.openxmlformats-package.relationships+xml"/>
      <Default Extension="xml" ContentType="${sheet}"/>
      <Override PartName="/${main}" ContentType="${contentType}"/></Types>`,
    '_rels/.rels': relationships('r1', 'officeDocument', main),
    ...parts,
  };
  // Each part gets the XML declaration here and must not bring its own.
  return archive(
    Object.fromEntries(Object.entries(all).map(([path, part]) => [path, Buffer.from(XML + part)])),
  );
}

function relationships(id: string, type: string, target: string): string {
  return `<Relationships xmlns="${SCHEMAS}/package/2006/relationships"><Relationship Id="${id}"
    Type="${SCHEMAS}/officeDocument/2006/relationships/${type}" Target="${target}"/></Relationships>`;
}
