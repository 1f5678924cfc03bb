import katex from 'katex';
import styleSheet from 'katex/dist/katex.min.css?url';

export function typeset(formula: HTMLElement): void {
  addStyleSheet(formula.ownerDocument);
  try {
    const displayMode = formula.tagName === 'DIV';
    formula.innerHTML = katex.renderToString(formula.textContent, { displayMode, strict: false });
  } catch (error) {
    // The message quotes what was typed.
    formula.textContent = (error as Error).message;
    formula.className = 'katex-error';
  }
}

function addStyleSheet(page: Document): void {
  if (page.querySelector('link.formulas')) return;
  const link = { rel: 'stylesheet', href: styleSheet, className: 'formulas' };
  page.head.append(Object.assign(page.createElement('link'), link));
}
