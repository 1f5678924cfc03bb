import { createRequire } from 'node:module';
import type PptxGenJS from 'pptxgenjs';
import type { PdfPage } from '../contents/pdfPages';
import { fontSize } from './fontSize';

/** Its build for `import` is one that Node.js 20 doesn't take for a module. */
const require = createRequire(import.meta.url);
const Presentation = require('pptxgenjs') as typeof PptxGenJS;

const POINTS_OF_INCH = 72;
const LINE_HEIGHT = 1.2;
const LONGEST_SIDE = 56;

/** A slide for a page, in the shape of the first one, with each text at its place. */
export async function toSlides(pages: PdfPage[]): Promise<Buffer> {
  const slides = new Presentation();
  const [width, height] = [pages[0].width, pages[0].height].map((points) =>
    Math.min(LONGEST_SIDE, Math.max(1, points / POINTS_OF_INCH)),
  );
  slides.defineLayout({ name: 'page', width, height });
  Object.assign(slides, { layout: 'page', title: '', subject: '', author: '', company: '' });
  for (const page of pages) {
    const slide = slides.addSlide();
    const inches = Math.min(width / page.width, height / page.height);
    for (const piece of page.lines.flat()) {
      slide.addText(piece.text, {
        x: Math.max(0, piece.x) * inches,
        y: Math.max(0, piece.y - piece.size) * inches,
        w: Math.max(piece.width, piece.size) * inches,
        h: piece.size * LINE_HEIGHT * inches,
        fontSize: fontSize({ ...piece, size: piece.size * inches * POINTS_OF_INCH }),
        margin: 0,
        valign: 'top',
        wrap: false,
      });
    }
  }
  return (await slides.write({ outputType: 'nodebuffer', compression: true })) as Buffer;
}
