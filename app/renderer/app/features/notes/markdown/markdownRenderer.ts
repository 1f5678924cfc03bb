import type { MarkdownIt } from 'markdown-it';
import { createMarkdown, diagramRule, sourceLines } from '@markdown';

/** In characters: a window would need seconds to show more. */
const MOST = 2_000_000;

/** By the server that draws their diagrams. */
const renderers: Record<string, MarkdownIt> = {};

/**
 * The text as HTML, cut into its outermost blocks: the first ones where all would be too much. A few words can
 * stand for very many. Fails where even the first block is too much.
 */
export function renderBlocks(text: string, diagramServer = ''): string[] {
  const markdown = (renderers[diagramServer] ??= createMarkdown()
    .use(diagramRule, diagramServer)
    .use(sourceLines));
  const environment = {};
  const tokens = markdown.parse(text.slice(0, MOST), environment);
  const blocks: string[] = [];
  let start = 0;
  let depth = 0;
  let length = 0;
  for (const [index, { nesting }] of tokens.entries()) {
    depth += nesting;
    if (depth > 0) continue;
    const block = markdown.renderer.render(
      tokens.slice(start, index + 1),
      markdown.options,
      environment,
    );
    length += block.length;
    if (length > MOST) break;
    blocks.push(block);
    start = index + 1;
  }
  if (length <= MOST && text.length <= MOST) return blocks;
  if (blocks.length === 0) throw new RangeError('The text is too long');
  return [...blocks, '<p>…</p>'];
}
