/**
 * Turns markup into plain text by a chain of replacements, without a parser. Tags become line
 * breaks or nothing, surplus breaks are reduced, and character references are decoded last through
 * a table built once from the name lists. The order matters: a "<" decoded earlier would be taken
 * for the start of a tag.
 */
const LATIN_1 =
  'nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn ' +
  'sup2 sup3 acute micro para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest Agrave ' +
  'Aacute Acirc Atilde Auml Aring AElig Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml ' +
  'ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times Oslash Ugrave Uacute Ucirc Uuml Yacute THORN ' +
  'szlig agrave aacute acirc atilde auml aring aelig ccedil egrave eacute ecirc euml igrave iacute ' +
  'icirc iuml eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave uacute ucirc uuml ' +
  'yacute thorn yuml';
const SPECIAL_NAMES =
  'quot amp lt gt OElig oelig Scaron scaron Yuml circ tilde ensp emsp thinsp zwnj zwj lrm rlm ' +
  'ndash mdash lsquo rsquo sbquo ldquo rdquo bdquo dagger Dagger permil lsaquo rsaquo euro';
/**
 * The sign at each index belongs to the name at the same index above, so both lists must change
 * together.
 */
const SPECIAL_SIGNS =
  '"&<>ŒœŠšŸˆ˜\u2002\u2003\u2009\u200c\u200d\u200e\u200f\u2013\u2014\u2018\u2019\u201a\u201c\u201d\u201e†‡‰‹›€';

/**
 * The Latin-1 names stand in code order from 160: "nbsp" is 160, "iexcl" 161, and "yuml" at index
 * 95 is 255.
 */
const signs = new Map([
  ...LATIN_1.split(' ').map((name, index) => [name, String.fromCharCode(160 + index)] as const),
  ...SPECIAL_NAMES.split(' ').map((name, index) => [name, SPECIAL_SIGNS[index]!] as const),
]);

/**
 * The dot matches no line break, which suffices because HtmlToText has turned them into spaces
 * before.
 */
const unseen = /<(script|style)\b[^>]*>.*?<\/\1\s*>|<![^>]*>/gi;
const block =
  /<\/?(p|h[1-6]|dl|dt|dd|ol|ul|dir|address|blockquote|center|div|hr|pre|form|textarea|table)[^>]*>/gi;
const line = /<(li|del|ins|fieldset|legend|tr|th|caption|thead|tbody|tfoot|br)\b[^>]*>/gi;

/** The text of markup, with a line for each of its lines. */
export function HtmlToText(html: string): string {
  return html
    .replace(/\r\n|\n|\r/g, ' ')
    .replace(unseen, '')
    .replace(block, '\n\n')
    .replace(line, '\n')
    .replace(/<[^>]*>/g, '')
    .split('\n')
    .map((text) => text.trimEnd())
    .join('\n')
    .replace(/\n{2,}/g, '\n\n')
    .replace(/^\n+|\n+$/g, '')
    .replace(/&(?:#(\d+)|#x([\da-fA-F]+)|(\w+));/g, decode);
}

function decode(written: string, decimal?: string, hexadecimal?: string, name?: string): string {
  if (name) return signs.get(name) ?? written;
  const code = decimal ? Number(decimal) : Number.parseInt(hexadecimal!, 16);
  // fromCodePoint throws above this limit, so such a reference stays as written, like an unknown
  // name.
  return code <= 0x10ffff ? String.fromCodePoint(code) : written;
}
