/*
 * Turns stored rich text into markup that can be shown. Text replacements first rewrite the check
 * boxes, then one shared DOMPurify instance drops what isn't on the lists below, and its hooks
 * complete bare links, narrow classes and styles and redirect pictures. Cleaning comes after the
 * rewriting, so the rewritten markup is checked as well.
 */
import createDOMPurify, { type DOMPurify } from 'dompurify';
import { translateNotepicUrl } from '@shared/base/urlTranslator';

const ALLOWED_TAGS =
  'a b blockquote br code del div em font h1 h2 h3 h4 h5 h6 hr i img ins li mark ol p pre s span ' +
  'strike strong sub sup table tbody td th thead tr u ul';
const WEB_ADDRESS = /^https?:\/\//i;
/** Such as "www.example.com/a". */
const BARE_ADDRESS = /^[^\s/:?#.]+(\.[^\s/:?#.]+)+(:\d|[/?#]|$)/;
const addresses = ['href', 'src'];
/**
 * These skip the address pattern in `cleanMarkup`, which values such as "red" or "true" would
 * fail. `data-checked` is named because data attributes are otherwise refused.
 */
const plainAttributes =
  'align alt checked class color colspan data-checked height rel rowspan size style target title width'.split(
    ' ',
  );
/** The editor's own. Any other would borrow the window's styles, such as that of a dialog's mask. */
const allowedClass =
  /^(checkbox(_(un)?check)?|ql-(align|direction|font|indent|size)-\w+|ql-syntax|ql-image-block)$/;
const allowedStyles = [
  'background-color',
  'color',
  'font-family',
  'font-size',
  'font-style',
  'font-weight',
  'line-height',
  'margin-left',
  'text-align',
  'text-decoration',
  'text-indent',
];

/**
 * A rich-text note ready to be shown: its check boxes become the marks that the note's style sheet
 * draws, and only harmless markup stays.
 */
export function noteHtml(stored: string): string {
  // Quotes are decoded first, or the patterns after them would miss check boxes stored with
  // `&quot;`.
  return cleanMarkup(
    stored
      .replace(/&quot;?/gi, '"')
      .replace(/<img\s+class="checkbox_(un)?check"\s*\/?>/gi, (_, open?: string) =>
        open ? '<img class="checkbox">' : '<img class="checkbox" checked>',
      )
      .replace(checkBoxParagraph, (_, attributes: string, text: string) => {
        // The bare word counts, whatever its value: `type="checkbox" checked="true"` gives true,
        // `type="checkbox"` alone gives false.
        const checked = /\bchecked\b/i.test(attributes);
        return `<p><ul data-checked="${checked}"><li>${text}</li></ul></p>`;
      }),
  ).replaceAll(/<img(?![^>]* alt=)/g, '<img alt=""');
}

/**
 * The box must come first in its paragraph; the text after it runs to the next `</p>`, across line
 * breaks too.
 */
const checkBoxParagraph =
  /<p>\s*<input((?=[^>]*type="checkbox")[^>]*?)\/?>(?:&nbsp;?)?(.*?)<\/p>/gis;

/**
 * Made at the first call and then kept, so that the hooks are added only once.
 */
let purifier: DOMPurify | undefined;

/** Keeps the allowed tags, attributes, classes and styles; links open outside, and pictures load from where they are now. */
export function cleanMarkup(html: string): string {
  purifier ??= createPurifier();
  return purifier.sanitize(html, {
    ALLOWED_TAGS: ALLOWED_TAGS.split(' '),
    ALLOWED_ATTR: [...addresses, ...plainAttributes],
    ADD_URI_SAFE_ATTR: plainAttributes,
    ALLOW_DATA_ATTR: false,
    ALLOWED_URI_REGEXP:
      /^(?:\/\/|https?:|mailto:|tel:|sms:|blob:|data:image\/(?:png|jpeg|gif|webp|bmp);)/i,
  });
}

function createPurifier(): DOMPurify {
  const created = createDOMPurify(window);
  created.addHook('uponSanitizeAttribute', (_element, attribute) => {
    const isBare = attribute.attrName === 'href' && BARE_ADDRESS.test(attribute.attrValue);
    if (isBare) attribute.attrValue = `http://${attribute.attrValue}`;
  });
  created.addHook('afterSanitizeAttributes', (element) => {
    if (element instanceof HTMLElement && element.hasAttribute('style')) keepStyles(element);
    keepClasses(element);
    const isPicture = element.tagName === 'IMG';
    // `//host/a.png` gets a scheme here, as the test below wants one; `data:` and `blob:` pictures
    // keep their address.
    const picture = isPicture && element.getAttribute('src')?.replace(/^\/\//, 'https://');
    if (picture && WEB_ADDRESS.test(picture)) {
      element.setAttribute('src', translateNotepicUrl(picture));
    }
    if (element.tagName !== 'A') return;
    element.setAttribute('target', '_blank');
    element.setAttribute('rel', 'noopener noreferrer');
  });
  return created;
}

function keepClasses(element: Element): void {
  const kept = [...element.classList].filter((name) => allowedClass.test(name));
  if (kept.length === 0) element.removeAttribute('class');
  else element.setAttribute('class', kept.join(' '));
}

function keepStyles(element: HTMLElement): void {
  // Reads the parsed style, where an unset property is empty and drops out. `color: red; position:
  // fixed` becomes `color: red`, and any `!important` is lost.
  const kept = allowedStyles
    .map((name) => [name, element.style.getPropertyValue(name)])
    .filter(([, value]) => value && !/url\(/i.test(value));
  if (kept.length === 0) element.removeAttribute('style');
  else element.setAttribute('style', kept.map((style) => style.join(': ')).join('; '));
}
