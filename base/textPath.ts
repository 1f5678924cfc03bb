import { isUtf8 } from 'node:buffer';
import { hash } from 'node:crypto';
import { mkdirSync, symlinkSync } from 'node:fs';
import { join, sep } from 'node:path';
import { enviroment } from './client/enviroment';

/**
 * The text by which windows, messages and lists know a file of this system. Some archives and old disks bring
 * names that are none; a link with a readable one then leads there, also after the client has started anew.
 */
export function textPath(path: Buffer): string {
  if (isUtf8(path)) return path.toString();
  const folder = join(enviroment.localPath, 'names', hash('sha1', path));
  const link = join(folder, readableName(path.subarray(path.lastIndexOf('/') + 1)));
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  try {
    symlinkSync(path, link);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
  }
  return link;
}

/** The same of what lies in a folder. */
export function textPathIn(folder: string, name: Buffer): string {
  if (isUtf8(name)) return join(folder, name.toString());
  return textPath(Buffer.concat([Buffer.from(folder + sep), name]));
}

/** What the name most likely was where it comes from. */
function readableName(name: Buffer): string {
  const isChinese = /^([\0-\x7f]|[\xa1-\xfe]{2})*$/.test(name.toString('latin1'));
  const text = new TextDecoder(isChinese ? 'gb18030' : 'windows-1252').decode(name);
  // A name has room for 255 bytes, and each of these letters takes three at most.
  return Buffer.byteLength(text) > 255 ? text.slice(-85) : text;
}
