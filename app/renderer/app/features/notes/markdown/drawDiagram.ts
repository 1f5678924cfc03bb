import './pageStandIn';
import engine from '@plantuml/core/plantuml.js?url';
import layoutEngine from '@plantuml/core/viz-global.js?url';

/** It is served as it comes: bundling its four megabytes would only slow the build down. */
interface Engine {
  renderToString(lines: string[], done: (svg: string) => void, fail: (text: string) => void): void;
}

export async function loadDiagrams(): Promise<(text: string) => Promise<string>> {
  await import(/* @vite-ignore */ layoutEngine);
  const drawer = (await import(/* @vite-ignore */ engine)) as Engine;
  return (text) =>
    new Promise((resolve, reject) => {
      drawer.renderToString(text.split('\n'), resolve, (reason) => reject(new Error(reason)));
    });
}
