/** How Markdown notes read, in the client's preview and on the service's pages. */
import createRenderer, { type MarkdownIt } from 'markdown-it';
import { full as emoji } from 'markdown-it-emoji';
import footnotes from 'markdown-it-footnote';
import { mathRule } from './mathRule';
import { fences, headingIds, keyboardKeys, taskItems } from './ownRules';
import { tableRule } from './tableRule';

export { diagramRule } from './diagramRule';
export { formulaMarks } from './mathRule';
export { sourceLines } from './ownRules';

/** These plug-ins bring the types of an older renderer. */
type Plugin = (md: MarkdownIt, options?: object) => void;

/** "example.com" and "t.me/a" mean the web as "www.example.com" does. "README.md" may as well be a file. */
const HOST = /^(?=www\.|([\p{L}\d-]+\.)+(\p{L}{2,}\/|(com|cn|net|org|edu|gov|io)([:?#]|$)))/iu;

/** Typed tags stay text, so all markup in its output is the renderer's own. */
export function createMarkdown(): MarkdownIt {
  const md = createRenderer({
    html: false,
    typographer: true,
    linkify: true,
    xhtmlOut: true,
    breaks: true,
  });
  // The tables' plug-in asks for a helper that the renderer no longer has.
  Object.assign(md, { utils: { ...md.utils, assign: Object.assign } });
  const { normalizeLink } = md;
  md.normalizeLink = (address) => normalizeLink(address.replace(HOST, 'http://'));
  md.linkify.add('www.', {
    validate: (text, end, linkify) => linkify.testSchemaAt(text, '//', end),
  });
  return md
    .use(emoji as unknown as Plugin, { shortcuts: {} })
    .use(mathRule)
    .use(footnotes as unknown as Plugin)
    .use(tableRule)
    .use(headingIds)
    .use(keyboardKeys)
    .use(fences)
    .use(taskItems);
}
