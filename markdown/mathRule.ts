/*
 * Adds formulas to Markdown: "$…$" within a line and "$$…$$" as a block. Two parser rules put the
 * bare formula into a token, and two renderer rules write it, escaped, into an element of class
 * "math".
 */
import type { MarkdownIt, StateBlock, StateInline } from 'markdown-it';

export const formulaMarks = {
  latexInlineOpen: '$',
  latexInlineClose: '$',
  latexBlockOpen: '$$',
  latexBlockClose: '$$',
} as const;

const { latexInlineOpen, latexInlineClose, latexBlockOpen, latexBlockClose } = formulaMarks;

/** Formulas are written as text; the preview typesets them once it has the typesetter. */
export function mathRule(md: MarkdownIt): void {
  const { escapeHtml } = md.utils;
  md.inline.ruler.before('escape', 'math_inline', inlineMath);
  // The names in alt are the blocks that a formula may interrupt, so "$$" directly below a line of
  // text needs no blank line before it.
  md.block.ruler.after('blockquote', 'math_block', blockMath, {
    alt: ['paragraph', 'reference', 'blockquote', 'list'],
  });
  md.renderer.rules.math_inline = (tokens, index) =>
    `<span class="math">${escapeHtml(tokens[index]!.content)}</span>`;
  md.renderer.rules.math_block = (tokens, index) =>
    `<div class="math">${escapeHtml(tokens[index]!.content)}</div>\n`;
}

function inlineMath(state: StateInline, silent: boolean): boolean {
  const { src, pos, posMax } = state;
  if (!src.startsWith(latexInlineOpen, pos)) return false;
  const start = pos + latexInlineOpen.length;
  let end = src.indexOf(latexInlineClose, start);
  // A dollar after a backslash belongs to the formula: "$a\$b$" gives "a\$b". Without a closing
  // mark, end is -1 and the check below refuses.
  while (src[end - 1] === '\\') end = src.indexOf(latexInlineClose, end + 1);
  const formula = src.slice(start, end);
  // Space at either edge means that the dollars are plain text: in "$5 and $6" the formula would
  // be "5 and ". An empty "$$" is refused as well.
  if (end <= start || end >= posMax || formula !== formula.trim()) return false;
  if (!silent) state.push('math_inline', 'span', 0).content = formula;
  state.pos = end + latexInlineClose.length;
  return true;
}

function blockMath(state: StateBlock, first: number, end: number, silent: boolean): boolean {
  const textOf = (line: number) =>
    state.src.slice(state.bMarks[line]! + state.tShift[line]!, state.eMarks[line]).trim();
  const opening = textOf(first);
  if (!opening.startsWith(latexBlockOpen)) return false;
  // In silent mode the parser only asks whether a block begins here, so nothing may be pushed.
  if (silent) return true;
  // Starts with what follows the opening mark, so "$$x$$" is closed after one line. For "$$",
  // "x^2", "$$" two more lines are added, the formula is "x^2" and the parser moves on by three. A
  // block that is never closed runs to the end of its container.
  const lines = [opening.slice(latexBlockOpen.length)];
  const isClosed = () => lines.at(-1)!.endsWith(latexBlockClose);
  while (!isClosed() && first + lines.length < end) lines.push(textOf(first + lines.length));
  const formula = lines.join('\n').slice(0, isClosed() ? -latexBlockClose.length : undefined);
  state.push('math_block', 'div', 0).content = formula.trim();
  state.line = first + lines.length;
  return true;
}
