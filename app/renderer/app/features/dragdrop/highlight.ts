let lit: { element: Element | null; mark: string } | undefined;

/** Shows where a drop would land: in this folder's row or tile, else in the open folder. */
export function highlight(folder: Element | null): void {
  const element = folder ?? document.getElementById('_main_wrap');
  if (lit?.element === element) return;
  clearHighlight();
  lit = { element, mark: folder ? 'dragin' : 'drop-hover' };
  element?.classList.add(lit.mark);
}

export function clearHighlight(): void {
  lit?.element?.classList.remove(lit.mark);
  lit = undefined;
}
