const LINE_MAY_END = /(?<=\p{Script=Han})(?=\p{Script=Han})/gu;

/** Finds the keyword in running text: in any letter case, and also where a line ends within it. */
export function keywordPattern(keyword: string): RegExp {
  const source = keyword
    .replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
    .replace(/\s+/g, '\\s+')
    .replace(LINE_MAY_END, '\\r?\\n?');
  return new RegExp(source, 'iu');
}
