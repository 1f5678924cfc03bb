import { createRequire } from 'node:module';
import { dirname } from 'node:path';
import { fileURLToPath } from 'node:url';

const require = createRequire(import.meta.url);

/** Folder of the main bundle; in an unbundled run that of this module. */
export function execPath(): string {
  const script = process.argv[1];
  return script?.endsWith('.js') ? dirname(script) : dirname(fileURLToPath(import.meta.url));
}

/** Loads a module or data file by a path that is known only at run time. */
export function requireExpr<Value = unknown>(path: string): Value {
  return require(path) as Value;
}
