import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { desktopCommand } from './desktopCommand';

/** Tells the desktop which command opens addresses of a scheme. Answers false where that fails. */
export function registerScheme(scheme: string, name: string, command: string[]): boolean {
  if (!/^[a-z][a-z\d.+-]*$/i.test(scheme)) return false;
  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share');
  const folder = join(data, 'applications');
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
    if (read(join(folder, file)) === entry) return true;
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, file), entry);
  } catch {
    return false;
  }
  spawn('xdg-mime', ['default', file, `x-scheme-handler/${scheme}`], { stdio: 'ignore' })
    .on('error', () => {})
    .unref();
  return true;
}

function read(path: string): string | undefined {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return undefined;
  }
}
