const silenced = new WeakSet<object>();

/** The user knows already what this failure would say. */
export function silence(failure: unknown): void {
  silenced.add(Object(failure) as object);
}

/**
 * What to tell the user of a failure: the service's `msg`, an error's message, or the fallback. A
 * silenced one has no text, and a toast without a text doesn't show.
 */
export function failureText(failure: unknown, fallback = '操作失败'): string {
  const { msg, message } = Object(failure) as { msg?: unknown; message?: unknown };
  if (silenced.has(Object(failure) as object)) return '';
  const texts = [failure, msg, message];
  return texts.find((text): text is string => typeof text === 'string' && text !== '') ?? fallback;
}
