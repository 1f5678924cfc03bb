import vue from '@vitejs/plugin-vue';
import { cpSync, mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { build, type Plugin } from 'vite';
import { alias } from './aliases';
import {
  copies,
  mainProcess,
  mainWindowPieces,
  pages,
  pagesApart,
  pageScripts,
  programs,
} from './entries';

/**
 * Builds everything below `out/`, or below the folder `--into`. With names as arguments ("main/index",
 * "app") only those. Sources that don't exist are an error: a name in the list is a promise.
 */
const { values, positionals: wanted } = parseArgs({
  options: { into: { type: 'string' }, development: { type: 'boolean' } },
  allowPositionals: true,
});
const root = resolve(dirname(fileURLToPath(import.meta.url)), '..');
const out = resolve(root, values.into ?? 'out');
const { development = false } = values;

const common = {
  root,
  configFile: false as const,
  resolve: { alias },
  logLevel: 'warn' as const,
  mode: development ? 'development' : 'production',
  define: { 'process.env.NODE_ENV': JSON.stringify(development ? 'development' : 'production') },
};

/** One wide character in a script, and all of its text takes twice the memory for as long as it runs. */
const narrow = { charset: 'ascii' } as const;

/** A page shows its window's colour while its styles are on their way; its scripts wait for them. */
const stylesLast: Plugin = {
  name: 'styles-last',
  transformIndexHtml: {
    order: 'post',
    handler(page) {
      const styles = page.match(/<link rel="stylesheet"[^>]*>/g) ?? [];
      const rest = styles.reduce((text, style) => text.replace(style, ''), page);
      return rest.replace('</body>', `${styles.join('')}</body>`);
    },
  },
};

/** For a page that shares nothing: all that it begins with is one script. */
const inPieces = {
  codeSplitting: {
    groups: [
      { name: 'start', tags: ['$initial' as const], priority: 2 },
      ...Object.entries(mainWindowPieces).map(([name, test], place) => ({
        name,
        test,
        priority: 1 - place,
      })),
    ],
  },
};

/** On a busy machine the first start would print tables of how long each step took. */
const quiet = { checks: { bundlerTimings: false } };

const started = performance.now();
if (wanted.length === 0) rmSync(out, { recursive: true, force: true });
mkdirSync(out, { recursive: true });
await Promise.all([
  buildPrograms(select(programs)),
  buildPrograms(select(mainProcess)),
  buildPageScripts(),
  buildPages(select(pages), '.pages'),
  ...Object.entries(select(pagesApart)).map(([name, source]) =>
    buildPages({ [name]: source }, `.${name}`, inPieces),
  ),
]);
for (const [target, source] of Object.entries(copies)) {
  mkdirSync(dirname(join(out, target)), { recursive: true });
  cpSync(join(root, source), join(out, target), { recursive: true });
}
writeFileSync(join(out, 'package.json'), '{ "type": "module" }\n');
console.log(`built in ${((performance.now() - started) / 1000).toFixed(1)} s`);

function select(entries: Record<string, string>): Record<string, string> {
  if (wanted.length === 0) return entries;
  return Object.fromEntries(Object.entries(entries).filter(([name]) => wanted.includes(name)));
}

async function buildPrograms(entries: Record<string, string>): Promise<void> {
  if (Object.keys(entries).length === 0) return;
  await build({
    ...common,
    build: {
      ssr: true,
      target: 'node20',
      outDir: out,
      emptyOutDir: false,
      sourcemap: true,
      minify: false,
      rollupOptions: {
        ...quiet,
        input: absolute(entries),
        output: {
          ...narrow,
          entryFileNames: '[name].js',
          chunkFileNames: 'chunks/[name]-[hash].js',
        },
      },
    },
  });
}

async function buildPageScripts(): Promise<void> {
  for (const [name, source] of Object.entries(select(pageScripts))) {
    await build({
      ...common,
      build: {
        outDir: out,
        emptyOutDir: false,
        minify: !development,
        lib: {
          entry: join(root, source),
          formats: ['iife'],
          name: 'page',
          fileName: () => `${name}.js`,
        },
        rollupOptions: { ...quiet, output: narrow },
      },
    });
  }
}

async function buildPages(
  entries: Record<string, string>,
  folder: string,
  pieces = {},
): Promise<void> {
  if (Object.keys(entries).length === 0) return;
  const staging = join(out, folder);
  await build({
    ...common,
    base: '/',
    plugins: [vue(), stylesLast],
    worker: { format: 'es', rollupOptions: { ...quiet, output: narrow } },
    build: {
      target: 'chrome120',
      outDir: staging,
      emptyOutDir: true,
      minify: !development,
      sourcemap: development,
      assetsInlineLimit: 2048,
      rollupOptions: { ...quiet, input: absolute(entries), output: { ...narrow, ...pieces } },
    },
  });
  const target = join(out, 'renderer');
  for (const [name, source] of Object.entries(entries)) {
    mkdirSync(join(target, name), { recursive: true });
    renameSync(join(staging, source), join(target, name, 'index.html'));
  }
  cpSync(join(staging, 'assets'), join(target, 'assets'), { recursive: true });
  rmSync(staging, { recursive: true, force: true });
}

function absolute(entries: Record<string, string>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(entries).map(([name, source]) => [name, join(root, source)]),
  );
}
