import { shownName } from '../../base/shownName';

/** Shortens a name or path for a message: its first `limit` characters, then "...". */
export function zvLimit(text: string, limit = 30): string {
  return shownName(text.length > limit ? `${text.slice(0, limit)}...` : text);
}
