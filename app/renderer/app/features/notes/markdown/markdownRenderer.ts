import { createMarkdown, diagramRule, sourceLines } from '@markdown';
import { pageSetting } from '@shared/base/pageSetting';
import { haltsBetweenBlocks, parseInSteps } from './parseInSteps';

export const markdownRenderer = createMarkdown()
  .use(diagramRule, pageSetting('diagramServer'))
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
