import type { MarkdownIt, StateBlock } from 'markdown-it';
import tables from 'markdown-it-multimd-table';

const MOST_HEAD_ROWS = 20;
const LINE_CELL = /^\s*:?(-+|=+):?\+?\s*$/;

/**
 * The plug-in looks for a table's head from every line of a paragraph to its end, which takes minutes
 * where thousands of lines hold a "|". So it is asked only where a head ends soon.
 */
export function tableRule(md: MarkdownIt): void {
  const { ruler } = md.block;
  const replace = ruler.at.bind(ruler);
  ruler.at = (name, rule, options) =>
    replace(
      name,
      (state, line, end, silent) =>
        headEndsSoon(state, line, end) && rule(state, line, end, silent),
      options,
    );
  // With several bodies a table would go on behind an empty line, in any text with a "|", as of a formula.
  const options = { multiline: false, multibody: false };
  (tables as unknown as (md: MarkdownIt, options: object) => void)(md, options);
  ruler.at = replace;
}

function headEndsSoon({ src, bMarks, tShift, eMarks }: StateBlock, line: number, end: number) {
  const last = Math.min(line + MOST_HEAD_ROWS, end - 1);
  for (let next = line + 1; next <= last; next += 1) {
    const text = src.slice(bMarks[next]! + tShift[next]!, eMarks[next]).trim();
    if (!text.includes('|')) return false;
    const cells = text.replace(/^\||\|$/g, '').split('|');
    if (cells.every((cell) => LINE_CELL.test(cell))) return true;
  }
  return false;
}
