/**
 * The browser would hand a frame's `mailto:` and its like to the system, or ask the user about it.
 * A policy that was in the document once holds for good. Runs before the page has any element.
 */
export function keepFramesInTheWeb(): void {
  if (document.documentElement) return;
  const head = document.createElement('head');
  const policy = head.appendChild(document.createElement('meta'));
  policy.httpEquiv = 'content-security-policy';
  policy.content = 'frame-src http: https: data: blob:';
  document.appendChild(head).remove();
}
