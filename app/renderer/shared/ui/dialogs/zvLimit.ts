import { cut } from '../../base/cut';
import { shownName } from '../../base/shownName';

/** A name or path for a message, as `shownName` shows it: its first `limit` characters, then "...". */
export function zvLimit(text: string, limit = 30): string {
  const name = shownName(text);
  return name.length > limit ? `${cut(name, limit)}...` : name;
}
