/*
 * Writes a desktop entry for a scheme into the user's data folder and starts the desktop's tools
 * that make it the default and index it. Nobody waits for those tools, so true says only that the
 * entry is in place.
 */
import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { desktopCommand } from './desktopCommand';

/** Tells the desktop which command opens addresses of a scheme. Answers false where that fails. */
export function registerScheme(scheme: string, name: string, command: string[]): boolean {
  // The scheme goes into a file name and a line of the entry, so neither slashes nor line breaks
  // may pass.
  if (!/^[a-z][a-z\d.+-]*$/i.test(scheme)) return false;
  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
  const folder = join(data, 'applications');
  // 'A client' and 'opened' give `a-client-opened.desktop`.
  const file = `${name.toLowerCase().replace(/[^a-z\d]+/g, '-')}-${scheme}.desktop`;
  const entry = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${name.replace(/[\r\n]/g, ' ')}`,
    `Exec=${desktopCommand(command)} %u`,
    'NoDisplay=true',
    `MimeType=x-scheme-handler/${scheme};`,
    '',
  ].join('\n');
  try {
    // An unchanged entry leaves the default alone, so another choice made since then stands.
    if (read(join(folder, file)) !== entry) {
      mkdirSync(folder, { recursive: true });
      writeFileSync(join(folder, file), entry);
      run('xdg-mime', ['default', file, `x-scheme-handler/${scheme}`]);
    }
  } catch {
    return false;
  }
  // Browsers that open links by the desktop's portal find only what its index has.
  const isIndexed = read(join(folder, 'mimeinfo.cache'))?.includes(file);
  if (!isIndexed) run('update-desktop-database', [folder]);
  return true;
}

function run(program: string, args: string[]): void {
  // Without a listener, a program that isn't installed would end this process with an unhandled
  // error.
  spawn(program, args, { stdio: 'ignore' })
    .on('error', () => {})
    .unref();
}

function read(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return undefined;
  }
}
