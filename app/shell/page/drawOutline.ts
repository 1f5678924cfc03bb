/** Sets a window without frame off from what lies below it. Runs in the page. */
export function drawOutline(): void {
  // At a scale between whole numbers the page may be larger than its window, by less than a pixel.
  const far = Number.isInteger(devicePixelRatio) ? 1 : 2;
  const sheet = new CSSStyleSheet();
  // These pages never scroll as a whole. A fixed outline would have the browser paint a second full window.
  sheet.replaceSync(`:root::after { content: ''; position: absolute; inset: 0; z-index: 2147483645;
    border: solid rgb(29 33 41 / 14%); border-width: 1px ${far}px ${far}px 1px; pointer-events: none; }`);
  document.adoptedStyleSheets.push(sheet);
}
