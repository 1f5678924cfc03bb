/*
 * Builds the gallery page with Vite into a temporary folder, serves that folder locally and starts
 * Chromium for it. The caller gets the browser and a way to address scenes, and opens pages
 * itself. It also owns the result: the browser, the server and the folder last until close() is
 * called.
 */
import vue from '@vitejs/plugin-vue';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium, type Browser } from 'playwright-core';
import { build, preview } from 'vite';
import { alias } from '@build/aliases';

export interface Gallery {
  browser: Browser;
  /** The page of a scene; further parameters may follow its name: "List&count=100". */
  addressOf(scene: string): string;
  close(): Promise<void>;
}

/**
 * The first step up only removes the file's own name; the other two leave "pictures" and "tests".
 */
const root = resolve(fileURLToPath(import.meta.url), '../../..');

/** Builds the page of the window's components and opens a browser for it. */
export async function openGallery(mode: 'development' | 'production' = 'development') {
  // A new folder for each call, so that galleries opened side by side don't overwrite each other's
  // build.
  const built = mkdtempSync(join(tmpdir(), 'gallery-'));
  const common = {
    root,
    configFile: false as const,
    resolve: { alias },
    logLevel: 'warn' as const,
  };
  await build({
    ...common,
    mode,
    define: { 'process.env.NODE_ENV': JSON.stringify(mode) },
    plugins: [vue()],
    worker: { format: 'es' },
    build: {
      outDir: built,
      emptyOutDir: true,
      target: 'chrome120',
      minify: mode === 'production',
      chunkSizeWarningLimit: 10_000,
      rollupOptions: { input: join(root, 'app/renderer/gallery/index.html') },
    },
  });
  // Port 0 lets the system choose a free one, so addressOf reads the real address from the server.
  const server = await preview({
    ...common,
    build: { outDir: built },
    preview: { port: 0, host: '127.0.0.1' },
  });
  // Chromium refuses to run as root with its sandbox. Where there is no getuid, as on Windows, the
  // sandbox stays on.
  const browser = await chromium.launch({
    executablePath: process.env.ZYVO_BROWSER || '/usr/bin/chromium',
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  const gallery: Gallery = {
    browser,
    // The scene goes into the address as it is, which is what lets further parameters follow it;
    // special characters must already be encoded.
    addressOf: (scene) =>
      `${server.resolvedUrls?.local[0]}app/renderer/gallery/index.html?scene=${scene}`,
    // Users go before what they use: the browser, then the server, then the files it serves.
    async close() {
      await browser.close();
      await server.close();
      rmSync(built, { recursive: true });
    },
  };
  return gallery;
}
