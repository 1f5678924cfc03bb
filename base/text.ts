import { normalize, posix, win32 } from 'node:path';

/** Replaces each "%s" by the next value, in order. */
export function sprintf(format: string, ...values: unknown[]): string {
  let next = 0;
  return format.replace(/%s/g, (place) => (next < values.length ? String(values[next++]) : place));
}

/** Only on Windows does a backslash part a path; elsewhere it is a letter of a name. */
export function path2unix(path: string, platform: NodeJS.Platform = process.platform): string {
  return platform === 'win32' ? win32.normalize(path).replaceAll('\\', '/') : posix.normalize(path);
}

export function path2norm(path: string): string {
  return normalize(path);
}

/** One argument as the system's shell reads it. */
export function shellQuoted(argument: string): string {
  return `'${argument.replaceAll("'", `'\\''`)}'`;
}
