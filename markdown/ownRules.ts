/*
 * Small additions to the Markdown parser and renderer, each a function for md.use. Headings,
 * source lines and task boxes are done by passes over the finished block tokens, keys by an inline
 * rule, and fenced code by a renderer rule alone.
 */
import type { MarkdownIt, Token } from 'markdown-it';

const MARKED_BLOCKS = ['heading_open', 'paragraph_open', 'blockquote_open', 'table_open'];
const drawnFences = new Map([
  ['flowchart', 'flowchart'],
  ['flow', 'flowchart'],
  ['sequence', 'sequence'],
  ['seq', 'sequence'],
]);

export function headingIds(md: MarkdownIt): void {
  md.core.ruler.push('heading_ids', ({ tokens }) => {
    tokens.forEach((token, index) => {
      // The token after heading_open is the inline one, which holds the heading's text.
      if (token.type === 'heading_open') token.attrSet('id', idOf(tokens[index + 1]!.content));
    });
  });
}

export function sourceLines(md: MarkdownIt): void {
  md.core.ruler.push('source_lines', ({ tokens }) => {
    for (const token of tokens) {
      if (token.map && MARKED_BLOCKS.includes(token.type)) {
        token.attrSet('data-line', String(token.map[0]));
      }
    }
  });
}

/** "[[Ctrl]]" is a key. */
export function keyboardKeys(md: MarkdownIt): void {
  // The sticky flag lets the pattern match only at lastIndex, so the rule has to set it to the
  // parser's position before each use.
  const key = /\[\[([^[\n]+?)\]\]/y;
  md.inline.ruler.before('link', 'kbd', (state, silent) => {
    key.lastIndex = state.pos;
    const [, name] = key.exec(state.src) ?? [];
    if (!name || key.lastIndex > state.posMax) return false;
    if (!silent) state.push('kbd', 'kbd', 0).content = name;
    state.pos = key.lastIndex;
    return true;
  });
  md.renderer.rules.kbd = (tokens, index) =>
    `<kbd>${md.utils.escapeHtml(tokens[index]!.content)}</kbd>`;
}

/** A paragraph that begins with a box in square brackets. Only the label itself is markup. */
export function taskItems(md: MarkdownIt): void {
  // Runs between the block and the inline pass: the content is still raw text, so what remains
  // after the box is parsed for emphasis and links as usual.
  md.core.ruler.after('block', 'task_items', (state) => {
    const markup = (content: string): Token =>
      Object.assign(new state.Token('html_inline', '', 0), { content });
    state.tokens = state.tokens.flatMap((token, index) => {
      const opening = state.tokens[index - 1];
      const task = opening?.type === 'paragraph_open' && /^\[([ xX])\] ?(.+)/s.exec(token.content);
      if (!task) return token;
      // Lines in map count from 0, so a task on the third line gets "checkbox-3".
      const id = `checkbox-${(opening.map?.[0] ?? 0) + 1}`;
      const checked = task[1] === ' ' ? '' : ' checked';
      token.content = task[2]!;
      const label = `<label class="taskListItem${checked}" for="${id}">`;
      const box = `<input type="checkbox" id="${id}"${checked} /> `;
      return [markup(label + box), token, markup('</label>')];
    });
  });
}

export function fences(md: MarkdownIt): void {
  md.renderer.rules.fence = (tokens, index) => {
    const { info, content } = tokens[index]!;
    const [language = ''] = info.trim().split(/\s+/);
    const text = md.utils.escapeHtml(content);
    // The two short names share a class with the long ones: "seq" and "sequence" both give
    // "sequence".
    const drawn = drawnFences.get(language);
    if (drawn) return `<pre class="${drawn}">${text}</pre>\n`;
    // "c++" is no plain word, so its class stays empty, while data-language still holds it.
    const name = /^[a-z_-]+$/i.test(language) ? language : '';
    const fence = md.utils.escapeHtml(language);
    return `<pre class="code" data-language="${fence}"><code class="${name}">${text}</code></pre>\n`;
  };
}

function idOf(heading: string): string {
  // "What's new?" becomes "Whats-new"; hyphens within the text stay. Lone surrogates have to go,
  // since encodeURI throws on them. Other letters beyond ASCII come out percent-encoded.
  const words = heading
    .trim()
    .replace(/[!-,./:-@[-_{-~]|\p{Surrogate}/gu, '')
    .replace(/\s+/g, '-');
  return encodeURI(words).replace(/-+$/, '');
}
