/*
 * Answers requests for the viewer's styles and scripts by name. Texts held in memory come first,
 * then files of the installed pdfjs-dist package, as far as a pattern admits their names. A name
 * found in neither place ends in a 404.
 */
import { readFile } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { createRequire } from 'node:module';
import { dirname, extname, join } from 'node:path';
import { answer, HttpError } from '../http/bodies';
import { keysScript, pdfScript, rendererScript } from './pageScripts';
import { pageStyles } from './pageStyles';

export const ASSETS = '/viewer/';

const own = new Map([
  ['page.css', pageStyles],
  ['keys.js', keysScript],
  ['pdf.js', pdfScript],
  ['renderer.js', rendererScript],
]);
/**
 * One of the listed folders, then a single file name that starts with a word character:
 * `legacy/build/pdf.min.mjs` passes, while `wasm/../package.json` does not.
 */
const ofPdfLibrary =
  /^(legacy\/(build|web|web\/images)|cmaps|standard_fonts|wasm|iccs)\/\w[\w.-]*$/;
const types: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
};

/** The styles and scripts of the document pages, and the library that draws PDFs. */
export async function sendAsset(response: ServerResponse, name: string): Promise<void> {
  const text = own.get(name);
  const body = text === undefined ? await libraryFile(name) : Buffer.from(text);
  if (!body) throw new HttpError(404, 'There is no such file');
  const type = types[extname(name)] ?? 'application/octet-stream';
  answer(response, 200, type, body, { 'cache-control': 'max-age=600' });
}

async function libraryFile(name: string): Promise<Buffer | undefined> {
  if (!ofPdfLibrary.test(name)) return undefined;
  // Resolving the package's own package.json finds its root folder wherever it is installed.
  const library = dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'));
  // A file that can't be read becomes undefined, which the caller answers with a 404.
  return readFile(join(library, name)).catch(() => undefined);
}
