import createDOMPurify, { type DOMPurify } from 'dompurify';

/** What a note may hold. Whatever could run something is missing. */
const ALLOWED_TAGS =
  'a abbr acronym address b bdo big blockquote br button caption center cite code col colgroup ' +
  'dd del dfn dir div dl dt em fieldset font h1 h2 h3 h4 h5 h6 hr i img input ins kbd label legend ' +
  'li map marquee menu noframes ol optgroup option p pre q s samp select small span strike strong ' +
  'sub sup table tbody td tfoot th thead tr tt u ul var';

let purifier: DOMPurify | undefined;

/** Into a document that shows nothing, loads nothing and runs nothing. */
export function parse(html: string): HTMLElement {
  return new DOMParser().parseFromString(`<body>${html}`, 'text/html').body;
}

/** The markup of harmless elements and attributes. The text of other elements stays. */
export function purify(body: HTMLElement): string {
  purifier ??= createDOMPurify(window);
  return purifier.sanitize(body, { ALLOWED_TAGS: ALLOWED_TAGS.split(' '), ADD_ATTR: ['target'] });
}
