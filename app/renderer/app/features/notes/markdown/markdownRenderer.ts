import createRenderer, { type MarkdownIt } from 'markdown-it';
import { full as emoji } from 'markdown-it-emoji';
import footnotes from 'markdown-it-footnote';
import { diagramRule } from './diagramRule';
import { mathRule } from './mathRule';
import { fences, headingIds, keyboardKeys, sourceLines, taskItems } from './ownRules';
import { haltsBetweenBlocks, parseInSteps } from './parseInSteps';
import { tableRule } from './tableRule';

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
  .use(tableRule)
  .use(headingIds)
  .use(keyboardKeys)
  .use(diagramRule)
  .use(fences)
  .use(taskItems)
  .use(sourceLines)
  .use(haltsBetweenBlocks);

/**
 * The same HTML as `render` gives, cut into its outermost blocks. It yields wherever the work may
 * be interrupted.
 */
export function* renderBlocks(text: string): Generator<void, string[]> {
  const { renderer, options } = markdownRenderer;
  const environment = {};
  const tokens = yield* parseInSteps(markdownRenderer, text, environment);
  const blocks: string[] = [];
  let start = 0;
  let depth = 0;
  for (const [index, { nesting }] of tokens.entries()) {
    depth += nesting;
    if (depth > 0) continue;
    blocks.push(renderer.render(tokens.slice(start, index + 1), options, environment));
    start = index + 1;
    yield;
  }
  return blocks;
}
