import { normalize, win32 } from 'node:path';

/** Replaces each "%s" by the next value, in order. */
export function sprintf(format: string, ...values: unknown[]): string {
  let next = 0;
  return format.replace(/%s/g, (place) => (next < values.length ? String(values[next++]) : place));
}

export function path2unix(path: string): string {
  return win32.normalize(path).replaceAll('\\', '/');
}

export function path2norm(path: string): string {
  return normalize(path);
}

/** One argument as the system's shell reads it. */
export function shellQuoted(argument: string): string {
  return `'${argument.replaceAll("'", `'\\''`)}'`;
}
