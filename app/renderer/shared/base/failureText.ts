const rewordings = new WeakMap<object, string>();

/** Whoever asked knows more of the reason than the service says. */
export function reword(failure: unknown, text: string): void {
  rewordings.set(Object(failure) as object, text);
}

/** The user knows already what this failure would say. */
export function silence(failure: unknown): void {
  reword(failure, '');
}

/**
 * What to tell the user of a failure: the service's `msg`, an error's message, or the fallback. A
 * silenced one has no text, and a toast without a text doesn't show.
 */
export function failureText(failure: unknown, fallback = '操作失败'): string {
  const { msg, message } = Object(failure) as { msg?: unknown; message?: unknown };
  const reworded = rewordings.get(Object(failure) as object);
  if (reworded !== undefined) return reworded;
  const texts = [failure, msg, message];
  return texts.find((text): text is string => typeof text === 'string' && text !== '') ?? fallback;
}
