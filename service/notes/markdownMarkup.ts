import { hash } from 'node:crypto';
import katex from 'katex';
import { createMarkdown, diagramRule } from '@markdown';
import { withDrawers, type Draw } from './drawing';
import { inTime } from './inTime';
import { decodeEntities } from './wordsOf';

const DIAGRAM = /<pre class="(uml|flowchart)"(?: title="([^"]*)")?>([^<]*)<\/pre>/g;

const markdown = createMarkdown().use(diagramRule);
const { rules } = markdown.renderer;
// Of the renderer's own markup only check boxes come this way.
rules.html_inline = (tokens, place) =>
  tokens[place]!.content.replace(/ (id|for)="[^"]*"/g, '').replace('<input', '<input disabled');

/** Several notes share a page, and their places must be told from each other and from the page's own. */
markdown.core.ruler.push('own_places', ({ tokens, env }) => {
  const { docId } = env as { docId: string };
  for (const token of tokens.flatMap((block) => [block, ...(block.children ?? [])])) {
    const [id, href] = [token.attrGet('id'), token.attrGet('href')].map(String);
    if (token.type === 'heading_open') token.attrSet('id', `${docId}-${id}`);
    if (token.type === 'link_open' && href!.startsWith('#')) {
      token.attrSet('href', `#${docId}-${href!.slice(1)}`);
    }
  }
});

/**
 * `picture` writes the markup of one at that address. Formulas that take longer than the time for drawing stay
 * as they were written, and so do diagrams, or the note would not be shown at all.
 */
export async function markdownMarkup(
  text: string,
  picture: (address: string, name: string) => string,
  timeForDrawing: number,
): Promise<string> {
  rules.image = (tokens, place) =>
    picture(String(tokens[place]!.attrGet('src')), tokens[place]!.content);
  const written = withFormulas(text, timeForDrawing);
  if (written.search(DIAGRAM) < 0) return written;
  const end = performance.now() + timeForDrawing;
  return withDrawers(async (drawers) => {
    const drawings: string[] = [];
    for (const [asText, kind, name = '', source] of written.matchAll(DIAGRAM)) {
      const draw: Draw = drawers[kind as keyof typeof drawers];
      const drawn = async () =>
        inTime(() => draw(decodeEntities(source!)), end - performance.now());
      const svg = performance.now() < end && (await drawn().catch(() => ''));
      drawings.push(svg ? pictureOf(svg, name) : asText);
    }
    return written.replace(DIAGRAM, () => drawings.shift()!);
  });
}

function withFormulas(text: string, timeForDrawing: number): string {
  const write = (typeset: typeof formula) => {
    rules.math_inline = (tokens, place) => typeset(tokens[place]!.content, false);
    rules.math_block = (tokens, place) => `<p>${typeset(tokens[place]!.content, true)}</p>\n`;
    return markdown.render(text, { docId: `note-${hash('sha1', text).slice(0, 8)}` });
  };
  try {
    return inTime(() => write(formula), timeForDrawing);
  } catch {
    return write(markdown.utils.escapeHtml);
  }
}

/** As a picture, in which nothing runs and which loads nothing. */
function pictureOf(svg: string, name: string): string {
  const plain = svg.replace(/<\/?a\b[^>]*>/g, '');
  return `<p><img src="data:image/svg+xml,${encodeURIComponent(plain)}" alt="${name}" /></p>`;
}

function formula(text: string, displayMode: boolean): string {
  return katex.renderToString(text, {
    displayMode,
    output: 'mathml',
    strict: false,
    throwOnError: false,
  });
}
