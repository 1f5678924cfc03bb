/** For the keys pressed in a `tablist`: the arrows go from one tab to the next, and choose it. */
export function stepTab(event: KeyboardEvent): void {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const tabs = [...(event.currentTarget as HTMLElement).querySelectorAll('button')];
  const next = tabs.at((tabs.indexOf(event.target as HTMLButtonElement) + step) % tabs.length)!;
  next.focus();
  next.click();
}
