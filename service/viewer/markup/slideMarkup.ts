/*
 * Reads a presentation straight from its archive and writes its slides as plain markup, without
 * their layout. The needed parts are first gathered in one map, keyed by their paths in the
 * archive. Parts name each other by ids, so both the way from the presentation to its slides and
 * that from a slide to its pictures lead through the relation files. The XML is searched with
 * patterns and not parsed into a tree.
 */
import { posix } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { walkArchive } from '../../contents/archive';
import { wordsOf } from '../../contents/officeWords';
import { html, join, type Markup } from '../../site/html';
import { contentTypeOf } from '../../transfer/contentTypes';

const PRESENTATION = 'ppt/presentation.xml';
/**
 * Relation files match too, such as `ppt/slides/_rels/slide1.xml.rels`. A picture in another
 * format is not read, and its place on the slide stays empty.
 */
const neededParts =
  /^ppt\/((slides\/|_rels\/|presentation).*\.(xml|rels)|media\/.*\.(png|jpe?g|gif))$/i;
/**
 * In bytes, for all pictures of a presentation together; the XML parts don't count towards it.
 */
const MOST_UNPACKED = 32 * 1024 * 1024;

type Parts = Map<string, Buffer>;

/** The slides in their order, each with its title, texts, tables and pictures one below the other. */
export async function slideMarkup(path: string): Promise<Markup> {
  const parts = await readParts(path);
  const presentation = parts.get(PRESENTATION)?.toString();
  if (!presentation) throw new Error('This is no presentation');
  const targets = targetsOf(parts, PRESENTATION);
  // The order of these entries is the order of the slides, whatever numbers their file names
  // carry.
  const slides = [...presentation.matchAll(/<p:sldId [^>]*r:id="([^"]+)"/g)].map(([, id], index) =>
    slide(parts, targets.get(id) ?? '', index + 1),
  );
  return slides.length > 0 ? join(slides) : html`<section class="slide"></section>`;
}

function slide(parts: Parts, name: string, number: number): Markup {
  const targets = targetsOf(parts, name);
  // The space or bracket after the name keeps `p:sp` from matching `p:spPr` or `p:spTree`, and the
  // back-reference ends a match at the closing tag of the same kind. Matches come in document
  // order, which becomes the order on the page.
  const shapes = (parts.get(name)?.toString() ?? '').matchAll(/<(p:sp|p:pic|a:tbl)[ >].*?<\/\1>/gs);
  const content = [...shapes].map(([xml, kind]) => {
    if (kind === 'a:tbl') return table(xml);
    if (kind === 'p:sp') return texts(xml);
    const target = targets.get(/r:embed="([^"]+)"/.exec(xml)?.[1] ?? '') ?? '';
    const picture = parts.get(target)?.toString('base64');
    return picture
      ? html`<img alt="" src="data:${contentTypeOf(target)};base64,${picture}" />`
      : html``;
  });
  return html`<section class="slide" data-number="${String(number)}">${join(content)}</section>`;
}

function texts(shape: string): Markup {
  const lines = wordsOf(shape).split('\n').filter(Boolean);
  // The placeholder's type marks a title, and then each line of the shape becomes a heading.
  const isTitle = /<p:ph\s[^>]*type="(title|ctrTitle)"/.test(shape);
  return join(lines.map((line) => (isTitle ? html`<h2>${line}</h2>` : html`<p>${line}</p>`)));
}

function table(xml: string): Markup {
  const cells = (row: string) =>
    (row.match(/<a:tc[ >].*?<\/a:tc>/gs) ?? []).map((cell) => html`<td>${wordsOf(cell)}</td>`);
  const rows = xml.match(/<a:tr[ >].*?<\/a:tr>/gs) ?? [];
  // prettier-ignore
  return html`<table>${join(rows.map((row) => html`<tr>${join(cells(row))}</tr>`))}</table>`;
}

/** The parts to which one part refers, by the ids that it gives them. */
function targetsOf(parts: Parts, name: string): Map<string, string> {
  const { dir, base } = posix.parse(name);
  const relations = parts.get(`${dir}/_rels/${base}.rels`)?.toString() ?? '';
  // Targets are relative to the part's folder, while the map's keys have no leading slash: from
  // `ppt/slides`, `../media/image1.png` becomes `ppt/media/image1.png`.
  return new Map(
    (relations.match(/<Relationship [^>]*>/g) ?? []).map((tag) => [
      / Id="([^"]*)"/.exec(tag)?.[1] ?? '',
      posix.resolve('/', dir, / Target="([^"]*)"/.exec(tag)?.[1] ?? '').slice(1),
    ]),
  );
}

/** Pictures beyond the limit are left out. */
async function readParts(path: string): Promise<Parts> {
  const parts: Parts = new Map();
  let left = MOST_UNPACKED;
  await walkArchive(path, async ({ fileName, uncompressedSize }, open) => {
    const isPicture = fileName.startsWith('ppt/media/');
    // A picture that is too large leaves the remainder as it was, so a smaller one after it can
    // still fit.
    if (!neededParts.test(fileName) || (isPicture && uncompressedSize > left)) return true;
    if (isPicture) left -= uncompressedSize;
    parts.set(fileName, await buffer(await open()));
    return true;
  });
  return parts;
}
