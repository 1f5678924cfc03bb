/*
 * Draws UML and flowcharts as SVG with libraries that expect a browser. withDrawers() puts a
 * window, a document and a serializer on globalThis, lends out the two drawers and takes it all
 * away again. These globals and console.log belong to the whole process, so one call has to end
 * before the next begins, and a drawer must not be used after its call.
 */
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { compileFunction } from 'node:vm';
import { svgDocument } from '@markdown/svgDocument';
import { estimatedMeasure } from './estimatedMeasure';

/** Answers the drawing as SVG. */
export type Draw = (text: string) => Promise<string>;

interface Flowcharts {
  parse(text: string): { drawSVG(holder: object): void };
}

const require = createRequire(import.meta.url);

class XMLSerializer {
  serializeToString = String;
}

/** The libraries take the process for a page, which holds what they draw and leads nowhere. */
export async function withDrawers<Result>(
  use: (drawers: { uml: Draw; flowchart: Draw }) => Promise<Result>,
): Promise<Result> {
  const document = svgDocument(estimatedMeasure);
  const page = { window: globalThis, document, XMLSerializer };
  Object.assign(globalThis, page);
  const log = console.log;
  console.log = () => {};
  try {
    // Without await, finally would remove the globals while the drawing still runs.
    return await use({
      async uml(text) {
        const engine = await loadUmlEngine();
        return new Promise((resolve, reject) => {
          engine.renderToString(text.split('\n'), resolve, (reason) => reject(new Error(reason)));
        });
      },
      async flowchart(text) {
        const holder = document.createElement('div');
        (require('flowchart.js') as Flowcharts).parse(text).drawSVG(holder);
        return String(holder.firstChild);
      },
    });
  } finally {
    console.log = log;
    for (const name of Object.keys(page)) Reflect.deleteProperty(globalThis, name);
  }
}

/** Its layout engine is a classic script, and has to be a global. */
async function loadUmlEngine() {
  // Loaded at the first drawing and then kept, as Viz is not among the names removed above.
  if (!('Viz' in globalThis)) {
    const path = require.resolve('@plantuml/core/viz-global.js');
    const exports = {};
    const names = ['exports', 'module', 'require', '__filename'];
    // The script fills the exports object handed to it, which then becomes Viz.
    compileFunction(await readFile(path, 'utf8'), names)(exports, { exports }, require, path);
    Object.assign(globalThis, { Viz: exports });
  }
  return import('@plantuml/core/plantuml.js');
}
