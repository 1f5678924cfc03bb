import createRenderer, { type MarkdownIt } from 'markdown-it';
import { full as emoji } from 'markdown-it-emoji';
import footnotes from 'markdown-it-footnote';
import tables from 'markdown-it-multimd-table';
import { diagramRule } from './diagramRule';
import { mathRule } from './mathRule';
import { fences, headingIds, keyboardKeys, sourceLines, taskItems } from './ownRules';

/** These plug-ins bring the types of an older renderer. */
type Plugin = (md: MarkdownIt, options?: object) => void;

/** Typed tags stay text, so all markup in its output is the renderer's own. */
export const markdownRenderer = createRenderer({
  html: false,
  typographer: true,
  linkify: true,
  xhtmlOut: true,
  breaks: true,
});

// The tables' plug-in asks for a helper that the renderer no longer has.
Object.assign(markdownRenderer, { utils: { ...markdownRenderer.utils, assign: Object.assign } });

markdownRenderer
  .use(emoji as unknown as Plugin, { shortcuts: {} })
  .use(mathRule)
  .use(footnotes as unknown as Plugin)
  .use(tables as unknown as Plugin, { multiline: false })
  .use(headingIds)
  .use(keyboardKeys)
  .use(diagramRule)
  .use(fences)
  .use(taskItems)
  .use(sourceLines);

/** The same HTML as `render` gives, cut into its outermost blocks. */
export function renderBlocks(text: string): string[] {
  const { renderer, options } = markdownRenderer;
  const environment = {};
  const tokens = markdownRenderer.parse(text, environment);
  const blocks: string[] = [];
  let start = 0;
  let depth = 0;
  tokens.forEach(({ nesting }, index) => {
    depth += nesting;
    if (depth > 0) return;
    blocks.push(renderer.render(tokens.slice(start, index + 1), options, environment));
    start = index + 1;
  });
  return blocks;
}
