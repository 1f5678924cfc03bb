import engine from '@plantuml/core/plantuml.js?url';
import layoutEngine from '@plantuml/core/viz-global.js?url';

/** It is served as it comes: bundling its four megabytes would only slow the build down. */
interface Engine {
  renderToString(lines: string[], done: (svg: string) => void, fail: (text: string) => void): void;
}

const LONGEST_DRAWING = 20_000;

/** The engine draws one diagram at a time, and wants its layout engine as a classic script. */
let lastTurn: Promise<unknown> = new Promise((resolve) => {
  const script = { src: layoutEngine, onload: resolve, onerror: resolve };
  document.head.append(Object.assign(document.createElement('script'), script));
});

/** The diagram becomes a picture, in which nothing runs. Until then, and on failure, its text shows. */
export function drawDiagram(block: HTMLElement): Promise<void> {
  const turn = lastTurn.then(async () => {
    if (!block.isConnected) return;
    const svg = await toSvg(block.textContent);
    const src = `data:image/svg+xml,${encodeURIComponent(svg)}`;
    block.replaceChildren(Object.assign(new Image(), { src, alt: block.title }));
  });
  lastTurn = turn.catch(() => undefined);
  return turn;
}

async function toSvg(text: string): Promise<string> {
  const drawer = (await import(/* @vite-ignore */ engine)) as Engine;
  return new Promise((resolve, reject) => {
    const fail = (message: string) => reject(new Error(message));
    setTimeout(() => fail('The diagram takes too long'), LONGEST_DRAWING);
    drawer.renderToString(text.split('\n'), resolve, fail);
  });
}
