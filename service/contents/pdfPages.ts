import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { PDFPageProxy } from 'pdfjs-dist';
import { linesOf, type Line, type Piece } from './textLines';

/** Lengths are in points, from the top left corner of the page as it is shown. */
export interface PdfPage {
  /** From 1 to `pages`. */
  number: number;
  pages: number;
  width: number;
  height: number;
  lines: Line[];
}

/** The text of a PDF, page after page. Throws for other files and for one that wants a password. */
export async function* pdfPages(path: string): AsyncGenerator<PdfPage> {
  const { getDocument, VerbosityLevel } = await loadPdfLibrary();
  const library = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));
  const { buffer, byteOffset, length } = await readFile(path);
  const loading = getDocument({
    data: new Uint8Array(buffer, byteOffset, length),
    // Without the character maps, Chinese in a font that is not enclosed gives no text and no error.
    cMapUrl: `${join(library, 'cmaps')}/`,
    standardFontDataUrl: `${join(library, 'standard_fonts')}/`,
    verbosity: VerbosityLevel.ERRORS,
  });
  try {
    const document = await loading.promise;
    for (let number = 1; number <= document.numPages; number++) {
      const page = await document.getPage(number);
      yield { number, pages: document.numPages, ...(await readPage(page)) };
      page.cleanup();
    }
  } finally {
    await loading.destroy();
  }
}

async function readPage(page: PDFPageProxy) {
  const viewport = page.getViewport({ scale: 1 });
  const { items } = await page.getTextContent();
  const pieces = items.flatMap((item): Piece[] => {
    if (!('str' in item)) return [];
    const [, , slant, height, left, bottom] = item.transform as number[];
    const [x, y] = viewport.convertToViewportPoint(left, bottom) as number[];
    return [{ text: item.str, x, y, width: item.width, size: Math.hypot(slant, height) }];
  });
  return { width: viewport.width, height: viewport.height, lines: linesOf(pieces) };
}

/** The library counts on a function that Node.js 20 lacks. */
function loadPdfLibrary() {
  if (!('withResolvers' in Promise)) Object.assign(Promise, { withResolvers });
  return import('pdfjs-dist/legacy/build/pdf.mjs');
}

function withResolvers() {
  let settlers = {};
  const promise = new Promise((resolve, reject) => (settlers = { resolve, reject }));
  return { promise, ...settlers };
}
