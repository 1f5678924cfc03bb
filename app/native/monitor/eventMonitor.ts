import { execFileSync, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { othersEnvironment } from '@base/client/othersEnvironment';
import { Placeholders, type Placeholder } from '../landing';
import type { EventMonitor as Monitor } from '../api/monitor';

const PATIENCE = 1_000;

/**
 * Desktop entries ("org.gnome.TextEditor.desktop") are what Linux knows applications by. Windows
 * hold this object: only what the interface names may be reached on it.
 */
export class EventMonitor implements Monitor {
  private readonly placeholders_ = Placeholders.make('drag');
  private dragged_?: Placeholder;
  private lend_: (path: string) => void = () => {};
  private dropped_: (dragId: string, folder: string) => void = () => {};

  lendDragFiles(lend: (path: string) => void): void {
    this.lend_ = lend;
    if (this.placeholders_) lend(this.placeholders_.nextPath);
  }

  /** Its drop is told to whom the callback belongs now, even when it is found during a later drag. */
  notifyChangeStart(dragId: string): void {
    if (!this.placeholders_) return;
    const dropped = this.dropped_;
    this.dragged_ = this.placeholders_.standFor((folder) => dropped(dragId, folder));
    this.lend_(this.placeholders_.nextPath);
  }

  /** What was dropped outside may land only now. */
  notifyChangeEnd(): void {
    void this.dragged_?.findCopy();
  }

  notifyChangeTargetPath(callback: (dragId: string, folder: string) => void): void {
    this.dropped_ = callback;
  }

  fileDefaultApplication(path: string): string {
    return /^Default application .*: (\S+\.desktop)$/m.exec(applicationsFor(path))?.[1] ?? '';
  }

  async hasApplicationFor(extension: string): Promise<boolean> {
    const folder = await mkdtemp(join(tmpdir(), 'kind-'));
    try {
      // The tool looks at files, and takes an empty one for plain text.
      const sample = join(folder, `sample.${basename(extension)}`);
      await writeFile(sample, '\0');
      return !applicationsFor(sample).startsWith('No default applications');
    } finally {
      await rm(folder, { recursive: true });
    }
  }

  openFileWithApplication(path: string, application: string): boolean {
    const entry = application.endsWith('.desktop') ? application : `${application}.desktop`;
    const place = applicationFolders()
      .map((folder) => join(folder, entry))
      .find(existsSync);
    if (!place) return false;
    const child = spawn('gio', ['launch', place, path], {
      detached: true,
      stdio: 'ignore',
      env: othersEnvironment(),
    });
    child.on('error', () => {});
    child.unref();
    return true;
  }
}

/** Empty when the tool doesn't know the file. */
function applicationsFor(path: string): string {
  const facts = ask(['info', '-a', 'standard::content-type', path]);
  const type = /standard::content-type: (\S+)/.exec(facts)?.[1];
  return type ? ask(['mime', type]) : '';
}

/** What the desktop's own tool answers, in English; empty when it can't. */
function ask(question: string[]): string {
  try {
    return execFileSync('gio', question, {
      encoding: 'utf8',
      env: { ...process.env, LC_ALL: 'C.UTF-8' },
      timeout: PATIENCE,
      stdio: ['ignore', 'pipe', 'ignore'],
    });
  } catch {
    return '';
  }
}

function applicationFolders(environment: NodeJS.ProcessEnv = process.env): string[] {
  const own = environment.XDG_DATA_HOME || join(homedir(), '.local/share');
  const shared = environment.XDG_DATA_DIRS || '/usr/local/share:/usr/share';
  return [own, ...shared.split(':')].map((folder) => join(folder, 'applications'));
}
