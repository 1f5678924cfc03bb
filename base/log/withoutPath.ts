/** A failure for the log. The system ends its messages with the file's path, which may be secret. */
export function withoutPath(error: unknown): string {
  return String(error).replace(/ '.*'$/s, '');
}
