/**
 * Whether what stands in a left field counts. It doesn't when only the window has lost the keyboard,
 * nor on the way to a button that gives everything up (`data-gives-up`).
 */
export function isHandedIn({ target, relatedTarget }: FocusEvent): boolean {
  const windowLostFocus = document.activeElement === target;
  const givesUp = relatedTarget instanceof Element && relatedTarget.matches('[data-gives-up]');
  return !windowLostFocus && !givesUp;
}
