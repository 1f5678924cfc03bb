/**
 * The order of names in the window: numbers by their value, names that start with Chinese
 * characters behind the others and among themselves by pinyin.
 */
export interface NameOrder {
  /** Turns the whole order round; equal names stay equal. */
  desc?: boolean;
  caseSensitive?: boolean;
}

export function natsort(order: NameOrder = {}): (first: string, second: string) => number {
  const direction = order.desc ? -1 : 1;
  return (first, second) =>
    compareNameKeys(nameKey(first, order.caseSensitive), nameKey(second, order.caseSensitive)) *
      direction || 0;
}

/** A name read once, for sorting many of them. */
export interface NameKey {
  readonly text: string;
  /** A number, or text that is compared as text. */
  readonly chunks: readonly (number | string)[];
  /** The whole name as a hexadecimal number or a date; `NaN` when it is neither. */
  readonly whole: number;
}

export function nameKey(name: string, caseSensitive = false): NameKey {
  const text = (caseSensitive ? String(name) : String(name).toLocaleLowerCase()).trim();
  const parts = text.match(chunkPattern) ?? [];
  const chunks = parts.map((part) => readChunk(part, parts.length === 1));
  return { text, chunks, whole: readWhole(text, parts.length) };
}

/** -1 when the first name goes first, 1 when the second does. */
export function compareNameKeys(first: NameKey, second: NameKey): number {
  if (!first.text || !second.text) return Number(!!first.text) - Number(!!second.text);
  const script = compareScripts(first.text.charCodeAt(0), second.text.charCodeAt(0));
  if (script) return script;
  if (first.whole < second.whole) return -1;
  if (first.whole > second.whole) return 1;

  const length = Math.max(first.chunks.length, second.chunks.length);
  for (let position = 0; position < length; position += 1) {
    const result = compareChunks(first.chunks[position] ?? 0, second.chunks[position] ?? 0);
    if (result) return result;
  }
  return 0;
}

// A hexadecimal literal; a decimal number at the very start; a run of digits; or what lies between.
const chunkPattern =
  /0x[\da-fA-F]+|^[+-]?\d+(?:\.\d*)?(?:[eE][+-]?\d+)?|\d+|(?:(?!0x[\da-fA-F])\D)+/g;
const hexadecimal = /^0x[\da-f]+$/i;
const dateForms = [
  /^(?:\w| ){3,}(?:,(?:\w| )*){0,2}\d+:\d+(?::\d+)?\w?$/,
  /^\d{1,4}[/-]\d{1,4}[/-]\d{1,4}$/,
  /^\w+, \w+ \d+, \d{4}$/,
];
const FIRST_CHINESE_CHARACTER = 0x4e00;
const collator = new Intl.Collator('zh-CN');

function readChunk(part: string, isWholeName: boolean): number | string {
  if (/^[-+.\d]/.test(part) && (isWholeName || !part.startsWith('0'))) {
    const value = Number.parseFloat(part);
    if (value) return value;
  }
  return part.replace(/\s+/g, ' ').trim() || 0;
}

function readWhole(text: string, chunkCount: number): number {
  if (hexadecimal.test(text)) return Number.parseInt(text, 16);
  if (chunkCount < 2 || !dateForms.some((form) => form.test(text))) return Number.NaN;
  return Date.parse(text);
}

function compareScripts(first: number, second: number): number {
  if (first < FIRST_CHINESE_CHARACTER && second > FIRST_CHINESE_CHARACTER) return -1;
  if (first > FIRST_CHINESE_CHARACTER && second < FIRST_CHINESE_CHARACTER) return 1;
  return 0;
}

function compareChunks(first: number | string, second: number | string): number {
  if (first === second) return 0;
  if (typeof first === 'number' && typeof second === 'number') return first < second ? -1 : 1;

  const firstIsWord = typeof first === 'string' && Number.isNaN(Number(first));
  const secondIsWord = typeof second === 'string' && Number.isNaN(Number(second));
  if (firstIsWord !== secondIsWord) return firstIsWord ? 1 : -1;

  if (typeof first === 'string' && typeof second === 'string') {
    if (beyondAscii.test(first) || beyondAscii.test(second)) {
      return Math.sign(collator.compare(first, second));
    }
    return first < second ? -1 : 1;
  }
  const difference = Number(first) - Number(second);
  return Math.sign(difference);
}

const beyondAscii = /[\u0081-\uffff]/;
