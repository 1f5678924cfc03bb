/*
 * Turns an address into a path below one folder and answers with the file's bytes, type and
 * caching header. An address that leads outside, can't be parsed or has no readable file gets the
 * same empty 404.
 */
import { readFile } from 'node:fs/promises';
import { extname, join, resolve, sep } from 'node:path';

export interface PageFile {
  status: number;
  headers: Record<string, string>;
  body: Buffer;
}

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.txt': 'text/plain; charset=utf-8',
};

/** The program's own pages, read from one folder and never from outside of it. */
export class PageFiles {
  private readonly folder: string;

  constructor(folder: string) {
    this.folder = resolve(folder);
  }

  async read(address: string): Promise<PageFile> {
    const path = this.pathOf(address);
    const body = path && (await readFile(path).catch(() => undefined));
    // An empty file still gives a Buffer, which is truthy, so it is served with 200.
    if (!path || !body) {
      return { status: 404, headers: { 'content-type': 'text/plain' }, body: Buffer.alloc(0) };
    }
    // A name like `main-AbCd1234.js`, with eight characters after a dash, is cached for a year;
    // `index.html` is checked again at each use.
    return {
      status: 200,
      headers: {
        'content-type': types[extname(path).toLowerCase()] ?? 'application/octet-stream',
        'cache-control': /-[\w-]{8}\.\w+$/.test(path) ? 'max-age=31536000, immutable' : 'no-cache',
      },
      body,
    };
  }

  private pathOf(address: string): string | undefined {
    try {
      const name = decodeURIComponent(new URL(address).pathname);
      const path = join(this.folder, name.endsWith('/') ? `${name}index.html` : name);
      // The separator matters: with the folder `/app`, the path `/app-old/x` would pass a bare
      // prefix check. Decoding comes before `join`, so an encoded `..%2F` is resolved by now.
      return path.startsWith(this.folder + sep) && !path.includes('\0') ? path : undefined;
    } catch {
      return undefined;
    }
  }
}
