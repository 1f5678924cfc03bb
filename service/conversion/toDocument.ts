/*
 * Lays out each PDF page as a section of a Word document with the page's size and margins. Lines
 * are first grouped into blocks, by judging from position, width and font size whether one goes on
 * in the next. Each block then becomes a paragraph, whose indents, tabs and gap are worked out
 * from the places its pieces had on the page.
 */
import { Document, Packer, Paragraph, Tab, TabStopType, TextRun } from 'docx';
import type { PdfPage } from '../contents/pdfPages';
import type { Line } from '../contents/textLines';
import { fontSize } from './fontSize';

const WIDEST_MARGIN = 72;
/**
 * In points, which makes 22 inches, the longest side that Word takes.
 */
const LARGEST_PAGE = 1584;
/** As parts of the font's height. */
const LINE_HEIGHT = 1.4;
const WIDEST_LINE_DISTANCE = 1.9;
/** Of the page's width. Shorter lines are taken for a list. */
const SHORTEST_BROKEN_LINE = 0.5;

/** A page for a page. Lines that were broken are paragraphs again; cells are set apart by tabs. */
export function toDocument(pages: PdfPage[]): Promise<Buffer> {
  return Packer.toBuffer(new Document({ creator: '', sections: pages.map(sectionOf) }));
}

function sectionOf({ width, height, lines }: PdfPage) {
  // The leftmost line sets the margin, between 0 and 72 points. With lines at 90 and 120 it is 72,
  // and they are indented by 18 and 48.
  const margin = lines.reduce((least, [{ x }]) => Math.min(least, Math.max(0, x)), WIDEST_MARGIN);
  const blocks = paragraphsOf(lines, width);
  const side = twips(margin);
  const end = twips(WIDEST_MARGIN / 2);
  const size = { width: twips(width), height: twips(height) };
  return {
    properties: { page: { size, margin: { left: side, right: side, top: end, bottom: end } } },
    children: blocks.map((block, index) => {
      // The last line of the paragraph before; the first paragraph counts from the top margin.
      const above = blocks[index - 1]?.at(-1)?.[0].y ?? WIDEST_MARGIN / 2;
      return paragraphOf(block, margin, above);
    }),
  };
}

function paragraphsOf(lines: Line[], pageWidth: number): Line[][] {
  const rightEdge = lines.reduce((most, [{ x, width }]) => Math.max(most, x + width), 0);
  const blocks: Line[][] = [];
  for (const [index, line] of lines.entries()) {
    const above = lines[index - 1] as Line | undefined;
    const isLong = above && above[0].width > pageWidth * SHORTEST_BROKEN_LINE;
    if (isLong && goesOn(above, line, rightEdge)) blocks.at(-1)!.push(line);
    else blocks.push([line]);
  }
  return blocks;
}

/** A line was broken when the next word had no room in it. */
function goesOn(above: Line, below: Line, rightEdge: number): boolean {
  const [[first], [second]] = [above, below];
  const distance = (second.y - first.y) / first.size;
  // Empty before Han text, which can break without a blank. Then room for two characters decides.
  const nextWord = /^[\p{Script=Latin}\d]*/u.exec(second.text)![0];
  // Goes by the average character: 5 letters before a line of 50 characters and 250 points need (5
  // + 2) / 50 * 250 = 35.
  const wordWidth = ((nextWord.length + 2) / second.text.length) * second.width;
  // Both lines must be single pieces, so cells are not joined. A line at 72 that is 400 wide, with
  // 35 for the next word, comes to 507; with the right edge at 500 it was broken.
  return (
    above.length + below.length === 2 &&
    fontSize(first) === fontSize(second) &&
    distance > 0 &&
    distance < WIDEST_LINE_DISTANCE &&
    second.x < first.x + first.size &&
    first.x + first.width + wordWidth > rightEdge
  );
}

function paragraphOf(block: Line[], margin: number, above: number): Paragraph {
  const [first, ...cells] = block[0];
  const left = block.at(-1)![0].x;
  const text = block.map(([{ text }]) => text).reduce(joinLines);
  const size = fontSize(first) * 2;
  // The gap is what the line's own height leaves: from 100 down to 136 at size 10 it is 36 - 14 =
  // 22 points.
  return new Paragraph({
    indent: { left: twips(left - margin), firstLine: twips(first.x - left) },
    spacing: { before: twips(first.y - above - first.size * LINE_HEIGHT) },
    tabStops: cells.map(({ x }) => ({ type: TabStopType.LEFT, position: twips(x - margin) })),
    children: [
      new TextRun({ text, size }),
      ...cells.map(
        (cell) => new TextRun({ children: [new Tab(), cell.text], size: fontSize(cell) * 2 }),
      ),
    ],
  });
}

function joinLines(text: string, next: string): string {
  const needsNoBlank = /[-\p{Script=Han}\u3000-\u303f\uff00-\uffef]/u.test(text.slice(-1));
  return needsNoBlank ? text + next : `${text} ${next}`;
}

/**
 * Twentieths of a point. Negative distances become 0, so lines that stand close together get no
 * gap.
 */
function twips(points: number): number {
  return Math.round(Math.min(LARGEST_PAGE, Math.max(0, points)) * 20);
}
