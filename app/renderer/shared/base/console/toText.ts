const DEEPEST = 6;

/** A value as text for the log, whatever it holds; `mark` may show numbers and truth values apart. */
export function toText(value: unknown): string {
  return toPieces(value).join('');
}

/** The same as a list of texts and of marked ones. */
export function toPieces<Marked = string>(
  value: unknown,
  mark: (text: string) => Marked = (text) => text as Marked,
  above: readonly unknown[] = [],
): (string | Marked)[] {
  if (typeof value === 'string') return [value];
  if (typeof value === 'number' || typeof value === 'boolean') return [mark(String(value))];
  if (value == null) return [String(value)];
  if (above.includes(value) || above.length >= DEEPEST) return ['…'];
  const inner = (item: unknown) => toPieces(item, mark, [...above, value]);
  if (Array.isArray(value)) {
    const items = value.flatMap((item, index) => (index > 0 ? [',', ...inner(item)] : inner(item)));
    return ['[', ...items, ']'];
  }
  if (!isPlain(value)) return [describe(value)];
  const members = Object.entries(value);
  if (members.length === 0) return ['{}'];
  return members.flatMap(([name, member]) => [`${name}: `, ...inner(member)]);
}

function isPlain(value: object): boolean {
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

function describe(value: unknown): string {
  try {
    return String(value);
  } catch {
    return Object.prototype.toString.call(value);
  }
}
