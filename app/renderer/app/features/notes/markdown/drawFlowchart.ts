import flowchart from 'flowchart.js';

/** Drawn in the window's own document, in which the drawing library measures its texts. */
export function drawFlowchart(block: HTMLElement): void {
  const easel = document.body.appendChild(document.createElement('div'));
  easel.style.cssText = 'position: fixed; top: 0; visibility: hidden';
  try {
    flowchart.parse(block.textContent).drawSVG(easel);
    easel.querySelectorAll('a').forEach(secureLink);
    block.replaceChildren(...easel.childNodes);
  } catch (error) {
    console.error(error);
    block.className = 'flowchart-error';
    block.textContent = `Flowchart parse error: ${(error as Error).message}`;
  } finally {
    easel.remove();
  }
}

/** The library takes any address, also one that runs a script. */
function secureLink(link: Element): void {
  const address = link.getAttribute('xlink:href') ?? link.getAttribute('href') ?? '';
  if (/^https?:\/\//i.test(address)) link.setAttribute('target', '_blank');
  else link.replaceWith(...link.childNodes);
}
