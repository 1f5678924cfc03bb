/** Sets a window without frame off from what lies below it. Runs in the page. */
export function drawOutline(): void {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(`:root::after { content: ''; position: fixed; inset: 0; z-index: 2147483645;
    border: 1px solid rgb(29 33 41 / 14%); pointer-events: none; }`);
  document.adoptedStyleSheets.push(sheet);
}
