import { cut } from '../../base/cut';
import { shownName } from '../../base/shownName';

/** Shortens a name or path for a message: its first `limit` characters, then "...". */
export function zvLimit(text: string, limit = 30): string {
  return shownName(text.length > limit ? `${cut(text, limit)}...` : text);
}
