import { execFileSync, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { EventMonitor as Monitor } from '../sdk/monitor';

const PATIENCE = 1_000;

type Run = (program: string, args: string[]) => string;
type Open = (program: string, args: string[]) => void;

/** Desktop entries ("org.gnome.TextEditor.desktop") are what Linux knows applications by. */
export class EventMonitor implements Monitor {
  constructor(
    private readonly run: Run = runBriefly,
    private readonly open: Open = openApart,
    private readonly folders: string[] = applicationFolders(),
  ) {}

  fileDefaultApplication(path: string): string {
    try {
      const type = this.run('xdg-mime', ['query', 'filetype', path]).trim();
      return type ? this.run('xdg-mime', ['query', 'default', type]).trim() : '';
    } catch {
      return '';
    }
  }

  openFileWithApplication(path: string, application: string): boolean {
    const entry = application.endsWith('.desktop') ? application : `${application}.desktop`;
    const place = this.folders.map((folder) => join(folder, entry)).find(existsSync);
    if (!place) return false;
    this.open('gio', ['launch', place, path]);
    return true;
  }
}

function runBriefly(program: string, args: string[]): string {
  return execFileSync(program, args, {
    encoding: 'utf8',
    timeout: PATIENCE,
    stdio: ['ignore', 'pipe', 'ignore'],
  });
}

function openApart(program: string, args: string[]): void {
  const child = spawn(program, args, { detached: true, stdio: 'ignore' });
  child.on('error', () => {});
  child.unref();
}

function applicationFolders(environment: NodeJS.ProcessEnv = process.env): string[] {
  const own = environment.XDG_DATA_HOME || join(homedir(), '.local/share');
  const shared = environment.XDG_DATA_DIRS || '/usr/local/share:/usr/share';
  return [own, ...shared.split(':')].map((folder) => join(folder, 'applications'));
}
