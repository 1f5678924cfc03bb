/** A declaration, whose value may hold a ";" in quotes or brackets. */
const declaration = /(?:[^;"'(]|"[^"]*"|'[^']*'|\([^)]*\))+/g;
const foreignName = /^(text-autospace|mso-|layout-grid)/i;

/** What is left of an element's style. */
export function cleanStyle(style: string, isWhole: boolean): string {
  const kept: string[] = [];
  for (const text of style.match(declaration) ?? []) {
    // The name ends at the first colon, so the one in "url(http:" stays in the value. A piece
    // without a colon gives an empty value and is skipped.
    const [, name = '', given = ''] = /^\s*([^:]*?)\s*:\s*(.*?)\s*$/s.exec(text) ?? [];
    const value = /^background/i.test(name) ? given.replaceAll('"', '') : given;
    if (!value || foreignName.test(name) || /expression/i.test(value)) continue;
    if (isWhole && /^line-height/i.test(name)) continue;
    if (/overflow/i.test(name) && /auto|scroll/i.test(value)) continue;
    // The shorthand alone: "background: red" goes, while "background-color: red" takes the last
    // branch and stays.
    if (/^background$/i.test(name)) {
      if (!/url|position|repeat/i.test(value)) continue;
      kept.push(`${name}:${value}`, 'background-color:transparent');
    } else kept.push(`${name}:${value}`);
  }
  return kept.join(';');
}
