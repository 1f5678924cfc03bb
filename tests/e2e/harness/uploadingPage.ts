/*
 * Bundles a small page around the client's upload code and serves it from the test service's own
 * address to a signed-in web browser. The address and the bundle are made first, because the
 * service's `intercept` needs both. The user is added before the page is opened, as the page's
 * address names that user's main folder. Closing ends the browser before the service.
 */
import vue from '@vitejs/plugin-vue';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { fileURLToPath } from 'node:url';
import { build, type Rollup } from 'vite';
import { alias } from '@build/aliases';
import { jumpAddress, startTestService } from '@service/testing';
import { startWebBrowser } from './webBrowser';
import { namedService } from './webPages';

/**
 * A signed-in browser with a page of the service's site that uses its own upload engine. `before` may hold up the service's requests, and answers
 * true for one that it took over.
 */
export async function openUploadingPage(
  before?: (request: IncomingMessage, response: ServerResponse) => unknown,
) {
  const [named, { script, style }] = await Promise.all([namedService(), bundle()]);
  // The page gets this much of a bridge and no more. The inline script sets it ahead of
  // `/page.js`, which therefore finds it when it runs.
  const bridge = { env: { serviceAddress: named.address } };
  const markup = `<!doctype html><meta charset="utf-8"><style>${style}</style>
    <button id="files">文件</button><button id="folder">文件夹</button>
    <p id="_zv_form_upload_ct"><input type="file"></p>
    <script>ZyvoJSBridge = ${JSON.stringify(bridge)}</script><script src="/page.js"></script>`;
  const log: string[] = [];
  const service = await startTestService({
    ...named,
    log: (line) => log.push(line),
    async intercept(request, response) {
      const { pathname } = new URL(request.url!, named.address);
      // `before` is awaited, so it can delay a request by resolving late. Only an exact `true`
      // keeps the request from the service.
      if (!pathname.startsWith('/page')) return (await before?.(request, response)) === true;
      // The query is not part of `pathname`: "/page?folder=1" gets the markup, and "/page.js"
      // alone gets the script.
      const [type, text] = pathname === '/page.js' ? ['javascript', script] : ['html', markup];
      response.writeHead(200, { 'content-type': `text/${type}; charset=utf-8` }).end(text);
      return true;
    },
  });
  const user = await service.addUser('mira');
  const browser = await startWebBrowser(process.env, named.address);
  const address = `${named.address}/page?folder=${user.mainFolder}`;
  const page = await browser.open(await jumpAddress(service, user, address));
  // The page calls this as a global function, but it runs in the test process and creates the
  // folder by the user's own command.
  await page.exposeFunction('createDir', (pdir_key: string, dir_name: string) =>
    user.command('DiskDirCreate', { pdir_key, dir_name }),
  );
  return { page, service, user, log, close: () => browser.close().then(() => service.remove()) };
}

/** Minified as the client's pages are: the hash worker runs what is left of its source text. */
async function bundle() {
  const entry = fileURLToPath(new URL('../fixtures/uploadingPage.ts', import.meta.url));
  // Kept in memory and never written to disk. `NODE_ENV` is defined by hand because Vite leaves it
  // standing in library builds, and a browser has no `process`. One entry in one format gives one
  // result, whose first output is the script.
  const [{ output }] = (await build({
    configFile: false,
    logLevel: 'error',
    resolve: { alias },
    plugins: [vue()],
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { write: false, target: 'chrome120', lib: { entry, formats: ['iife'], name: 'page' } },
  })) as [Rollup.RollupOutput];
  const style = output.find(({ fileName }) => fileName.endsWith('.css')) as Rollup.OutputAsset;
  return { script: output[0].code, style: String(style.source) };
}
