/** What to tell the user of a failure: the service's `msg`, an error's message, or the fallback. */
export function failureText(failure: unknown, fallback = '操作失败'): string {
  const { msg, message } = Object(failure) as { msg?: unknown; message?: unknown };
  const texts = [failure, msg, message];
  return texts.find((text): text is string => typeof text === 'string' && text !== '') ?? fallback;
}
