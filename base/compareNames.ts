let compare: Intl.Collator['compare'] | undefined;

/** The order of names in every list: numbers as numbers, letter case and accents ignored. */
export function compareNames(one: string, other: string): number {
  // Not before, as it takes 10 ms, which every start would wait for.
  compare ??= new Intl.Collator('zh-CN', { numeric: true, sensitivity: 'base' }).compare;
  return compare(one, other);
}
