const CONTROLS = 'button, input, textarea, select, a[href], iframe, [tabindex="0"]';

/** Takes the Tab key of a box: after its last control comes its first. */
export function keepFocusInside(event: KeyboardEvent): void {
  const box = event.currentTarget as HTMLElement;
  const controls = controlsOf(box);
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

function controlsOf(box: HTMLElement): HTMLElement[] {
  return [...box.querySelectorAll<HTMLElement>(CONTROLS)].filter(isReachable);
}

/** By the Tab key. Of a group of radio buttons that is the chosen one alone. */
function isReachable(control: HTMLElement): boolean {
  const isOff = control.tabIndex < 0 || control.matches(':disabled, [inert] *');
  if (isOff || !control.checkVisibility({ visibilityProperty: true })) return false;
  if (!(control instanceof HTMLInputElement) || control.type !== 'radio') return true;
  const group = control.closest('form, [role="dialog"]')!;
  const chosen = group.querySelector(`[type="radio"][name="${CSS.escape(control.name)}"]:checked`);
  return !chosen || chosen === control;
}
