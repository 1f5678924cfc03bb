/** What a text belongs to: that is part of each of its grams. */
export type Field = 'name' | 'document' | 'text' | 'tags';

const codes: Record<Field, string> = { name: 'n', document: 'd', text: 'p', tags: 't' };
/** Neither spaces nor signs tell texts apart, and a line may end within a keyword. */
const passedOver = /[\s\x00-\x2f\x3a-\x40\x5b-\x60\x7b-\x7f]+/g;
const FIRST_WIDE = 0x2e80;
const MOST_ASKED = 20;

/** Two characters of Chinese say as much as three letters. */
const lengthAt = (text: string, place: number) => (text.charCodeAt(place) < FIRST_WIDE ? 3 : 2);
const scopeOf = (space: number, field: Field) => `${codes[field]}${space}·`;

/**
 * The few characters that follow each other from each place of the text on, as words for the index. A
 * text that holds a keyword, whatever the letter case, has all whole grams of the keyword.
 */
export function gramsOf(space: number, field: Field, text: string): string {
  const plain = plainText(text);
  const grams = new Set<string>();
  for (let place = 0; place < plain.length; place += 1) {
    grams.add(plain.slice(place, place + lengthAt(plain, place)));
  }
  const scope = scopeOf(space, field);
  return Array.from(grams, (gram) => scope + gram).join(' ');
}

/** The question for texts that may hold the keyword; none when any may. */
export function questionFor(space: number, field: Field, keyword: string): string | undefined {
  const plain = plainText(keyword);
  if (!plain) return undefined;
  const scope = scopeOf(space, field);
  const places = Array.from(plain, (_, place) => place);
  const whole = places.filter((place) => place + lengthAt(plain, place) <= plain.length);
  if (whole.length === 0) return `"${scope}${plain}"*`;
  return whole
    .slice(0, MOST_ASKED)
    .map((place) => `"${scope}${plain.slice(place, place + lengthAt(plain, place))}"`)
    .join(' ');
}

/** Names are compared in this form. */
export function folded(text: string): string {
  return text.normalize('NFKC').toLowerCase();
}

/** Both steps are needed: some letters have two small forms, and some two large ones. */
function plainText(text: string): string {
  return text.toLowerCase().toUpperCase().replace(passedOver, '');
}
