/**
 * A tag with the text behind it. One that never ends is passed over in one go: the name can't be had in
 * several ways.
 */
const tags = /<(\/?)(?:[^\s<>/:]*:)?([^\s<>/:]+)(?=[\s/>])([^<>]*)>([^<]*)/g;

export interface Tag {
  name: string;
  isEnd: boolean;
  /** Neither closes nor holds anything. */
  isEmpty: boolean;
  attributes: string;
  /** What stands between it and the next tag, as it is written there. */
  text: string;
}

/** The tags of a part, whether or not it is sound. */
export function* tagsOf(xml: string): Generator<Tag> {
  for (const [, slash, name, attributes, text] of xml.matchAll(tags)) {
    yield { name, isEnd: slash !== '', isEmpty: attributes.endsWith('/'), attributes, text };
  }
}

const sayings = {
  office: new Set(['t', 'text']),
  openDocument: new Set(['p', 'h', 'footer-decl', 'header-decl']),
};
const lines = new Set(['p', 'h', 'si', 'is', 'text', 'footer-decl', 'header-decl']);
const signs = new Map([
  ['tab', '\t'],
  ['br', '\n'],
  ['cr', '\n'],
  ['line-break', '\n'],
  ['s', ' '],
  ['noBreakHyphen', '-'],
]);
const cells = new Set(['tc', 'table-cell']);
/** They stand within a sentence that goes on behind them: text boxes, footnotes and comments. */
const besides = new Set(['txbxContent', 'text-box', 'note', 'annotation']);
/** The same once more for older programs, how signs are spoken, what was deleted, and numbers of slides. */
const unseen = new Set(['Fallback', 'rPh', 'tracked-changes', 'fld']);

/** The texts of an office document's part, one paragraph a line. */
export function wordsOf(xml: string, format: keyof typeof sayings = 'office'): string {
  const says = sayings[format];
  let within = { text: '', depth: 0 };
  const around: (typeof within)[] = [];
  let beside = '';
  let hidden = 0;
  for (const { name, isEnd, isEmpty, attributes, text } of tagsOf(xml)) {
    const step = isEnd ? -1 : Number(!isEmpty);
    if (unseen.has(name)) hidden = Math.max(0, hidden + step);
    if (hidden > 0) continue;
    if (says.has(name)) within.depth = Math.max(0, within.depth + step);
    if (besides.has(name) && step > 0) {
      around.push(within);
      within = { text: '', depth: 0 };
    } else if (besides.has(name) && isEnd && around.length > 0) {
      beside += within.text;
      within = around.pop()!;
    }
    if (isEnd && lines.has(name)) within.text += '\n';
    // A sentence may go on in the next line, but not in the next cell.
    else if (isEnd && cells.has(name)) within.text += '\t';
    // With attributes it only says where tabs lead.
    else if (!isEnd && !(name === 'tab' && attributes.includes('='))) {
      within.text += signs.get(name) ?? '';
    }
    if (within.depth > 0) within.text += text;
  }
  const texts = [...around, within].map((each) => each.text);
  return decodeXml(texts.join('') + beside);
}

const entities: Record<string, string | undefined> = {
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  amp: '&',
};

export function decodeXml(text: string): string {
  return text.replace(/&(#x?)?(\w{1,8});/g, (entity, number: string | undefined, name: string) => {
    if (!number) return entities[name] ?? entity;
    const code = parseInt(name, number === '#' ? 10 : 16);
    return code <= 0x10ffff ? String.fromCodePoint(code) : entity;
  });
}
