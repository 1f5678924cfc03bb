/*
 * Carries the program from its start to the end of its process, and leaves windows and browser to
 * the functions it is given. A quit asks the listeners, closes the windows and comes to `exit`
 * only when none is left; `exit` frees the lock, waits for the browser and then starts the
 * successor, if one was asked for. The flags `ending` and `quitting` keep the calls that come back
 * from closing windows and browser from starting a second end.
 */
import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { exitSurely } from '@base/exitSurely';
import type { Application, ApplicationEvents, PathName, ShellOptions } from '../api';
import { Emitter } from '../emitter';
import { browserHasCome } from '../handOver';
import { InstanceLock } from './instanceLock';
import { registerScheme } from './schemeHandler';

export interface ApplicationSurroundings {
  closeWindows: () => void;
  hasWindows: () => boolean;
  closeBrowser: () => Promise<void>;
  ready: () => Promise<void>;
  focus: () => void;
}

export class DesktopApplication extends Emitter<ApplicationEvents> implements Application {
  readonly name: string;
  readonly version: string;
  readonly argv: readonly string[] = process.argv;
  canShow = true;
  private readonly paths = new Map<PathName, string>();
  private readonly lock: InstanceLock;
  private readonly startCommand: string[];
  private relaunchCommand?: string[];
  private ending = false;
  private quitting = false;
  /** Whether to start again is decided. */
  private crashHandled: Promise<unknown> = Promise.resolve();

  constructor(
    options: ShellOptions,
    private readonly surroundings: ApplicationSurroundings,
  ) {
    super();
    this.name = options.name;
    this.version = options.version;
    this.startCommand = options.startCommand ?? ownCommand();
    // A start that names a service is compared with `cookiesOf`; for one that names none
    // `serviceMoves` decides, and without that it counts as the same. For another service `take`
    // goes to the listeners uncalled, so that start goes on waiting until one of them calls it.
    this.lock = new InstanceLock(options.dataFolder, ({ argv, workingFolder, service }, take) => {
      const isOther = service ? service !== options.cookiesOf : options.serviceMoves?.();
      if (isOther) return this.emit('other-service', take);
      take();
      this.emit('second-instance', argv, workingFolder);
    });
  }

  whenReady(): Promise<void> {
    return this.surroundings.ready();
  }

  getPath(name: PathName): string {
    return this.paths.get(name) ?? systemPath(name);
  }

  setPath(name: PathName, path: string): void {
    this.paths.set(name, path);
  }

  requestSingleInstanceLock(): Promise<boolean> {
    return this.lock.take({ argv: process.argv, workingFolder: process.cwd() });
  }

  releaseSingleInstanceLock(): void {
    this.lock.release();
  }

  quit(): void {
    if (this.ending || this.quitting) return;
    if (this.emitPreventable('before-quit')) return;
    // Set only while the windows close, so that `allWindowsClosed` raises nothing in between. A
    // window that stays open ends the attempt here, and a later quit can try again.
    this.quitting = true;
    this.surroundings.closeWindows();
    this.quitting = false;
    if (!this.surroundings.hasWindows()) this.exit();
  }

  pageCrashed(): void {
    this.emit('page-crashed');
  }

  exit(code = 0): void {
    if (this.ending) return;
    // Comes before "will-quit", so that a listener which calls `quit` or `exit` changes nothing.
    this.ending = true;
    this.emit('will-quit');
    // Free before the successor starts, which would else find the lock held and hand its arguments
    // to a process that is ending.
    this.lock.release();
    const end = (): void => {
      try {
        // Read only now, since a "browser-crashed" listener may have called `relaunch` while this
        // end was waiting. Without a process id there is nobody to pass the lock's name on to.
        const next = this.relaunchCommand && startAgain(this.relaunchCommand);
        if (next) this.lock.passOn(next);
      } finally {
        exitSurely(code);
      }
    };
    // The user's own browser may still be starting with a page of this client, unless the desktop has gone.
    const handedOver = this.canShow && !this.relaunchCommand ? browserHasCome() : undefined;
    const closed = this.surroundings.closeBrowser();
    // Settled, not fulfilled: a browser that fails to close mustn't keep the process alive.
    void Promise.allSettled([closed, this.crashHandled, handedOver]).then(end);
  }

  relaunch({ args, program }: { args?: string[]; program?: string } = {}): void {
    const command = program ? [program] : ownCommand();
    // Only notes the command, which `exit` runs. With `program` "/opt/new" and no `args`, a
    // process started as "node main.js --quiet" comes back as "/opt/new --quiet".
    this.relaunchCommand = [...command, ...(args ?? process.argv.slice(2))];
  }

  setAsDefaultProtocolClient(scheme: string): boolean {
    return registerScheme(scheme, this.name, this.startCommand);
  }

  focus(): void {
    this.surroundings.focus();
  }

  /** Nothing can be shown any more: the program ends in its usual order. */
  browserEnded(hasCrashed: Promise<boolean>): void {
    this.canShow = false;
    if (this.ending) return;
    // Must be set before `quit`, which may reach `exit` in the same call, and that waits for it.
    this.crashHandled = hasCrashed.then((isCrash) => isCrash && this.emit('browser-crashed'));
    this.quit();
  }

  /** The last window has closed. Without a listener the program ends. */
  allWindowsClosed(): void {
    if (this.ending || this.quitting) return;
    if (this.hasListeners('window-all-closed')) this.emit('window-all-closed');
    else this.quit();
  }
}

function ownCommand(): string[] {
  // Options for Node itself are missing from `argv`, so they are put back between executable and
  // script.
  return [process.execPath, ...process.execArgv, process.argv[1]!];
}

function startAgain([program, ...args]: string[]): number | undefined {
  // Detached, without shared streams and unreferenced, the new process outlives this one and
  // doesn't hold it up.
  const next = spawn(program!, args, { detached: true, stdio: 'ignore' });
  next.unref();
  return next.pid;
}

function systemPath(name: PathName): string {
  switch (name) {
    case 'home':
      return homedir();
    case 'temp':
      return tmpdir();
    case 'appData':
      return process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
    case 'downloads':
      return userFolder('DOWNLOAD') ?? join(homedir(), 'Downloads');
    case 'desktop':
      return userFolder('DESKTOP') ?? join(homedir(), 'Desktop');
    case 'documents':
      return userFolder('DOCUMENTS') ?? join(homedir(), 'Documents');
  }
}

/** The folders that the desktop's user has chosen, kept as lines like XDG_DESKTOP_DIR="$HOME/Desktop". */
function userFolder(name: string): string | undefined {
  const configuration = process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
  try {
    const lines = readFileSync(join(configuration, 'user-dirs.dirs'), 'utf8');
    // For "DOWNLOAD" the line XDG_DOWNLOAD_DIR="$HOME/Loads" gives "/home/me/Loads" where the home
    // is "/home/me". Without such a line, or without the file, the caller takes its English
    // default.
    const path = new RegExp(`^XDG_${name}_DIR="(.*)"`, 'm').exec(lines)?.[1];
    return path?.replace('$HOME', homedir());
  } catch {
    return undefined;
  }
}
