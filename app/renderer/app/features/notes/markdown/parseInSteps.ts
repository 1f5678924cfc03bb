import type { MarkdownIt, StateBlock, Token } from 'markdown-it';

const LINES_PER_STEP = 100;

/** By the environment of a parse: where its step began, and the state in which it broke off. */
const progress = new WeakMap<object, { line: number; halted?: StateBlock }>();

/** Lets `parseInSteps` halt the reading of blocks between two outermost ones. */
export function haltsBetweenBlocks(md: MarkdownIt): void {
  md.block.ruler.before('table', 'halt', (state, line, end) => {
    const step = progress.get(state.env);
    if (!step || state.level > 0 || line < step.line + LINES_PER_STEP) return false;
    step.line = line;
    step.halted = state;
    state.line = end;
    return true;
  });
}

/** The tokens that `parse` gives. It yields wherever the work may be interrupted. */
export function* parseInSteps(
  md: MarkdownIt,
  text: string,
  environment: StateBlock['env'],
): Generator<void, Token[]> {
  const state = new md.core.State(text, md, environment);
  progress.set(environment, { line: 0 });
  const step = progress.get(environment)!;
  for (const rule of md.core.ruler.getRules('')) {
    rule(state);
    yield;
    while (step.halted) {
      const blocks = step.halted;
      step.halted = undefined;
      md.block.tokenize(blocks, step.line, blocks.lineMax);
      yield;
    }
  }
  return state.tokens;
}
