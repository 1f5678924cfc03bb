const LONGEST_NAME = 255;

/**
 * What is wrong with the typed name of a folder or file; empty when nothing is. One that came from elsewhere
 * keeps its signs while it is changed.
 */
export function nameMistake(name: string, before = ''): string {
  if (!name) return '文件名不能为空';
  if (new TextEncoder().encode(name).length > LONGEST_NAME) return '文件名不能超过255个字符';
  const isTyped = (sign: string) => name.split(sign).length > before.split(sign).length;
  return [...':*?/"<>|'].some(isTyped) ? '文件名不能包含以下字符之一:*?/"<>|' : '';
}
