import { existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { copyFile, mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { shellQuoted } from '../text';
import { execPath } from './runtimeModules';
import { isBelow } from './versions';

/** Which version the starter opens. It is replaced as a whole, so a crash leaves the old or the new. */
interface InstallationState {
  current: string;
  /** Opened again when the current one fails before it has proved itself. */
  previous: string | null;
  isProven: boolean;
  /** How often the unproven version was opened. */
  starts: number;
  /** Process of the starter that opened it last. */
  opener?: number;
  /** The opener whose start doesn't count. */
  discounted?: number;
  /** Versions that failed; they aren't offered again by themselves. */
  broken: string[];
  /** The last of them that the user has heard of. */
  told?: string;
  /** The running client ends for the current version. */
  takesOver: boolean;
}

const STATE_FILE = 'installation.json';
const SETTINGS_FILE = 'settings.json';
const STARTER = 'zyvo';

/**
 * An installed client: a folder with one folder for each version, a small starter that opens the
 * current one, and the settings that outlive them all.
 */
export class Installation {
  constructor(readonly folder: string) {}

  /** The installation that this program runs from; none in a working copy. */
  static find(mainFolder = execPath()): Installation | undefined {
    const version = resolve(mainFolder, '..', '..');
    const folder = resolve(version, '..', '..');
    const isInstalled =
      basename(dirname(version)) === 'versions' && existsSync(join(folder, STATE_FILE));
    return isInstalled ? new Installation(folder) : undefined;
  }

  get starter(): string {
    return join(this.folder, STARTER);
  }

  /** The version that the starter opens; none before the first installation. */
  get current(): string | undefined {
    return this.readState_()?.current;
  }

  /** An empty folder in which the next version is put together. */
  async makeStaging(): Promise<string> {
    const staging = this.versionFolder('.incoming');
    await rm(staging, { recursive: true, force: true });
    await mkdir(staging, { recursive: true });
    return staging;
  }

  /**
   * Makes the version in the folder the one that the starter opens from now on. `takesOver`: the
   * running client ends for it.
   */
  async switchTo(version: string, staging: string, takesOver = false): Promise<void> {
    const target = this.versionFolder(version);
    await rm(target, { recursive: true, force: true });
    await rename(staging, target);
    const state = this.readState_();
    this.writeState_({
      current: version,
      previous: state && state.current !== version ? state.current : null,
      isProven: false,
      starts: 0,
      broken: (state?.broken ?? []).filter((other) => other !== version),
      takesOver,
    });
  }

  /** Only of a version whose archive was signed. */
  markFailed(version: string): void {
    const state = this.readState_();
    if (!state) return;
    const broken = [...state.broken.filter((other) => other !== version), version];
    this.note_({ ...state, broken });
  }

  /** The newer version that failed last; answered once, so that the user is told once. */
  takeFailure(running: string): string | undefined {
    const state = this.readState_();
    const failed = state?.broken.at(-1);
    if (!state || !failed || failed === state.told || !isBelow(running, failed)) return undefined;
    this.note_({ ...state, told: failed });
    return failed;
  }

  hasFailed(version: string): boolean {
    return this.readState_()?.broken.includes(version) ?? false;
  }

  /** Another version has taken this one's place, and brings a launcher and a service of its own. */
  hasReplaced(version: string | undefined): boolean {
    const state = this.readState_();
    return Boolean(state?.takesOver) && state?.current !== version;
  }

  /**
   * Has the client begin with the Node.js that runs this, by the starter of the unpacked version. The settings
   * stay those of the first version that was installed here.
   */
  async writeStarter(unpacked: string): Promise<void> {
    const [own, settings] = [unpacked, this.folder].map((place) => join(place, SETTINGS_FILE));
    if (existsSync(own) && !existsSync(settings)) await copyFile(own, settings);
    for (const file of ['fittingNode.mjs', 'starter.mjs']) {
      await this.replace_(file, await readFile(join(unpacked, 'out', file)), 0o644);
    }
    await this.replace_(STARTER, starterScript(process.execPath), 0o755);
  }

  /**
   * The running version works, so the starter keeps it; versions before the previous one go. The next
   * one may just be coming down beside them.
   */
  async prove(version: string): Promise<void> {
    const state = this.readState_();
    if (!state || state.isProven || state.current !== version) return;
    this.writeState_({ ...state, isProven: true, starts: 0 });
    const kept = [state.current, state.previous];
    const names = (await readdir(this.versionFolder(''))).filter(isVersion);
    const removed = names.filter((name) => !kept.includes(name));
    const removals = removed.map((name) => rm(this.versionFolder(name), { recursive: true }));
    for (const end of await Promise.allSettled(removals)) {
      if (end.status === 'rejected') throw end.reason;
    }
  }

  /** Nobody signed in, so this start says nothing about the version. What others said still holds. */
  discountStart(): void {
    const state = this.readState_();
    if (!state || state.isProven || state.discounted === state.opener) return;
    const starts = Math.max(0, state.starts - 1);
    this.note_({ ...state, starts, discounted: state.opener });
  }

  /** The version has not proved itself yet, and there is another one to take its place. */
  isOnTrial(version: string | undefined): boolean {
    const state = this.readState_();
    return state?.current === version && !state?.isProven && Boolean(state?.previous);
  }

  /** The next newer version that is still here. */
  versionAfter(version: string): string | undefined {
    const newer = readdirSync(this.versionFolder('')).filter(
      (name) => isVersion(name) && isBelow(version, name),
    );
    return newer.find((name) => !newer.some((other) => isBelow(other, name)));
  }

  versionFolder(version: string): string {
    return join(this.folder, 'versions', version);
  }

  /** As a whole: the client may just be starting by it. */
  private async replace_(name: string, content: string | Buffer, mode: number): Promise<void> {
    const path = join(this.folder, name);
    await rm(`${path}.new`, { force: true });
    await writeFile(`${path}.new`, content, { mode });
    await rename(`${path}.new`, path);
  }

  private readState_(): InstallationState | undefined {
    try {
      return JSON.parse(readFileSync(join(this.folder, STATE_FILE), 'utf8')) as InstallationState;
    } catch {
      return undefined;
    }
  }

  /** On a full disk the client goes on without it. */
  private note_(state: InstallationState): void {
    try {
      this.writeState_(state);
    } catch (error) {
      console.error('The installation could not be noted:', error);
    }
  }

  private writeState_(state: InstallationState): void {
    const path = join(this.folder, STATE_FILE);
    writeFileSync(`${path}.new`, JSON.stringify(state, null, 2), { flush: true });
    renameSync(`${path}.new`, path);
  }
}

function isVersion(name: string): boolean {
  return /^\d/.test(name);
}

/** The program and first arguments that open the client, in whichever way it is there. */
export function clientCommand(): string[] {
  const installation = Installation.find();
  if (installation) return [installation.starter];
  return [process.execPath, join(execPath(), '..', 'launcher.js')];
}

/** The same for the command that hands local paths to the client. */
export function sendPathsCommand(): string[] {
  const installation = Installation.find();
  if (installation) return [installation.starter, '--send-paths'];
  return [process.execPath, join(execPath(), '..', 'companions', 'sendPaths.js')];
}

/** Desktops start programs without the user's shell, so the script knows where Node.js was. */
function starterScript(node: string): string {
  return `#!/bin/sh
# Opens the client's current version.
node=${shellQuoted(node)}
[ -x "$node" ] || node=node
exec "$node" "$(dirname "$(readlink -f "$0")")/starter.mjs" "$@"
`;
}
