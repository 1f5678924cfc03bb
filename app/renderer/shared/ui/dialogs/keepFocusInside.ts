const CONTROLS = 'button:not(:disabled), input, textarea, select, a[href], iframe, [tabindex="0"]';

/** Takes the Tab key of a box: after its last control comes its first. */
export function keepFocusInside(event: KeyboardEvent): void {
  const box = event.currentTarget as HTMLElement;
  const controls = [...box.querySelectorAll<HTMLElement>(CONTROLS)].filter(
    (control) => !control.closest('[inert]'),
  );
  const first = controls[0];
  const last = controls.at(-1);
  const leaving = event.shiftKey ? first : last;
  const atEdge = document.activeElement === leaving || document.activeElement === box;
  if (!first || !last) event.preventDefault();
  else if (atEdge && (event.shiftKey || document.activeElement === last)) {
    event.preventDefault();
    (event.shiftKey ? last : first).focus();
  }
}
