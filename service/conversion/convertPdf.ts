import { writeFile } from 'node:fs/promises';
import { pdfPages, type PdfPage } from '../contents/pdfPages';
import { reportProgress } from '../readers/progress';

/** Of the whole time; the rest goes into writing. */
const READING = 0.9;

const writers = {
  docx: async () => (await import('./toDocument')).toDocument,
  xlsx: async () => (await import('./toWorkbook')).toWorkbook,
  pptx: async () => (await import('./toSlides')).toSlides,
};

export type OfficeKind = keyof typeof writers;

/** Writes a PDF's text as an office document. Rejects when it has none, as a scan. */
export async function convertPdf(path: string, kind: OfficeKind, target: string): Promise<void> {
  const pages: PdfPage[] = [];
  for await (const page of pdfPages(path)) {
    pages.push(page);
    reportProgress((page.number / page.pages) * READING);
  }
  if (pages.every(({ lines }) => lines.length === 0)) throw new Error('The PDF has no text');
  const write = await writers[kind]();
  await writeFile(target, await write(pages));
}
