import { setFlagsFromString } from 'node:v8';

/**
 * Thousands of small files are over before a program has compiled what handles them. From now on it does
 * so after a third of the usual work: they take a tenth less time, and the program some more memory.
 * Newer versions of Node.js than 20 have no such setting.
 */
export function compileSooner(): void {
  if (process.version.startsWith('v20.')) setFlagsFromString('--interrupt-budget=20000');
}
