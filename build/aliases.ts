import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const root = new URL('..', import.meta.url);
const { compilerOptions } = JSON.parse(readFileSync(new URL('tsconfig.json', root), 'utf8')) as {
  compilerOptions: { paths: Record<string, [string]> };
};

/** The import aliases of `tsconfig.json`, as the bundler and the test runner take them. */
export const alias: Record<string, string> = Object.fromEntries(
  Object.entries(compilerOptions.paths)
    .filter(([name]) => name.endsWith('/*'))
    .map(([name, [folder]]) => [
      name.slice(0, -2),
      fileURLToPath(new URL(folder.slice(0, -2), root)),
    ]),
);
