/*
 * Cleans markup in three steps: it is parsed into a separate document, its elements and attributes
 * are dropped or rewritten by this file's rules, and purify turns the rest back into markup.
 * Recent results are kept, because the same text is often cleaned again.
 */
import { pageSetting } from '@shared/base/pageSetting';
import { cleanStyle } from './cleanStyle';
import { parse, purify } from './purify';

const MOST_RESULTS = 20;
/** Those of videos and pictures, of check boxes, and of the client's other editor. */
const keptClass =
  /^(blog_(video|music|music_multiple|flash|album)|zvimage|checkbox_.*|image-wrap|ql-.*)$/i;
const keptId = /^musicFlash\w+$/i;
const droppedAttribute = /^(on|lang$|eventslistuid)/i;

const results = new Map<string, string>();

/**
 * Clean markup for a note. `isWhole` asks for a text that leaves or enters the editor: line heights,
 * hidden elements and pictures of this machine go, too.
 */
export function cleanString(html: string, isWhole = true): string {
  // The flag belongs to the key, since the same markup gives another result under the other rule.
  const key = `${isWhole} ${html}`;
  const result = results.get(key) ?? clean(html, isWhole);
  // Setting a key again leaves it at its old place in a Map. Deleting it first moves it to the
  // end, so the first key is the one unused for longest, and that one goes when a 21st result
  // comes.
  results.delete(key);
  results.set(key, result);
  if (results.size > MOST_RESULTS) results.delete(results.keys().next().value!);
  return result;
}

function clean(html: string, isWhole: boolean): string {
  const body = parse(withoutLastBlanks(html));
  // The list is fixed when it is made, so elements can be removed or replaced during the loop.
  for (const element of body.querySelectorAll<HTMLElement>('*')) {
    if (isDropped(element) || (isWhole && isUnfit(element))) element.remove();
    else if (isEmptyLine(element)) element.replaceWith(element.ownerDocument.createElement('br'));
    else for (const attribute of [...element.attributes]) cleanAttribute(attribute, isWhole);
  }
  return purify(body);
}

function withoutLastBlanks(html: string): string {
  // "a&nbsp;&nbsp;" has 13 characters; the end moves to 7 and then to 1, which leaves "a".
  let end = html.length;
  while (html.endsWith('&nbsp;', end)) end -= '&nbsp;'.length;
  return html.slice(0, end);
}

function isDropped(element: Element): boolean {
  return element.matches('input:not([type=checkbox i])');
}

function isUnfit(element: HTMLElement): boolean {
  const address = element.localName === 'img' ? element.getAttribute('src') : '';
  const isLocal = /^\s*(file|webkit-fake-url):/i.test(address ?? '');
  // Pictures of class "zvimage" stay even with a local address.
  return (isLocal && element.className !== 'zvimage') || element.style?.display === 'none';
}

function isEmptyLine(element: Element): boolean {
  return element.localName === 'div' && !element.firstChild && !element.hasAttribute('style');
}

/**
 * Undefined removes an attribute. An empty value removes only class, id and style, so title=""
 * stays.
 */
function cleanAttribute(attribute: Attr, isWhole: boolean): void {
  const element = attribute.ownerElement!;
  const value = cleanValue(attribute, isWhole);
  if (value) element.setAttribute(attribute.name, value);
  else if (value === undefined || /^(class|id|style)$/.test(attribute.name)) {
    element.removeAttribute(attribute.name);
  }
}

function cleanValue({ name, value, ownerElement }: Attr, isWhole: boolean): string | undefined {
  if (name === 'id') return keptId.test(value) ? value : undefined;
  // "a zvimage ql-indent-1" becomes "zvimage ql-indent-1".
  if (name === 'class')
    return [...ownerElement!.classList].filter((each) => keptClass.test(each)).join(' ');
  if (name === 'style') return cleanStyle(value, isWhole);
  if (droppedAttribute.test(name)) return undefined;
  return name === 'src' ? fromStaticHost(value) : value;
}

/** The signs of the social site are served by the host of the static pictures. */
function fromStaticHost(address: string): string {
  const site = pageSetting('emoticonAddress');
  const host = pageSetting('staticImageHost');
  if (!site || !host || !address.startsWith(site)) return address;
  // Only the host changes; protocol and path stay.
  return address.replace(/^(https?:\/\/)[^/]+/i, `$1${host}`);
}
