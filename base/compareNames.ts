/** The order of names in every list: numbers as numbers, letter case and accents ignored. */
export const compareNames = new Intl.Collator('zh-CN', { numeric: true, sensitivity: 'base' })
  .compare;
