import { escapeMarkup } from '@base/escapeMarkup';
import { signFace, textFont } from '@base/textFont';
import { callInPage } from '../page/pageScript';

/** A whole page as text: its own styles, and one function that builds it from a record. */
export function dialogPage(
  title: string,
  styles: string,
  build: (...args: never[]) => unknown,
  facts: unknown,
): string {
  const json = JSON.stringify(facts).replaceAll('<', '\\u003c');
  return `<!doctype html><html lang="zh-CN"><head><meta charset="utf-8"><title>${escapeMarkup(title)}</title>
<style>${commonStyles}${styles}</style></head><body><script>${callInPage(build, json)}</script></body></html>`;
}

const commonStyles = `
${signFace}
:root { color-scheme: light; --text: #1d2129; --secondary: #626b79; --accent: #245eeb; --line: #e5e8ef; }
* { box-sizing: border-box; }
html, body { margin: 0; height: 100%; }
body { display: flex; flex-direction: column; background: #fff; color: var(--text); overflow: hidden;
  font: 14px/20px ${textFont};
  user-select: none; cursor: default; }
button { height: 36px; padding: 0 12px; border: 1px solid var(--line); border-radius: 8px;
  background: #fff; color: var(--text); font: inherit; transition: background 120ms ease-out; }
button:hover { background: #f5f7fa; }
button.primary { background: var(--accent); border-color: var(--accent); color: #fff; }
button.primary:hover { background: #316af0; }
button:disabled { opacity: 0.45; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
footer { display: flex; justify-content: flex-end; gap: 10px; padding: 20px; }
@media (prefers-reduced-motion: reduce) { * { transition: none !important; } }
`;
