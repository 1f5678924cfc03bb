import { spawn, type ChildProcess } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { endProcess, findProcesses, logger, requireExpr, type FoundProcess } from '../common';
import { companionHost } from './companionHost';

export interface CompanionProcessListener {
  isConnected(): boolean;
  onError(error: Error): void;
  onExit(): void;
}

const VERIFY_DELAY = 2000;
/** A program that dies more often than this within the time is left alone. */
const restarts = { most: 5, within: 60_000 };
const companionBundles = ['com.morvane.zv.login', 'com.morvane.zv.player'];

/** The program at the other end of a channel, and the stale copies of it that earlier runs left. */
export class CompanionProcess {
  private child_: ChildProcess | undefined;
  private verification_: NodeJS.Timeout | undefined;
  private isKeptRunning_ = false;
  private deaths_: number[] = [];
  private rescuing_ = false;
  /** The last program started has ended, or never came up. */
  hasEnded = false;

  constructor(
    private readonly command_: string,
    private readonly listener_: CompanionProcessListener,
  ) {}

  /** A program that is verified serves the whole run, and is started again when it dies. */
  start(needVerify: boolean): void {
    this.isKeptRunning_ = needVerify;
    logger.info(`[ipc] create process: ${this.command_} cost ${Math.round(performance.now())}`);
    this.spawnProcess_();
    if (needVerify) this.verification_ = setTimeout(() => void this.verify_(), VERIFY_DELAY);
  }

  /** Starts the program outside our own children, by the system's way of opening files. */
  rescue(): void {
    this.rescuing_ = true;
    this.hasEnded = false;
    companionHost.openPath(this.command_);
  }

  kill(): void {
    clearTimeout(this.verification_);
    this.child_?.kill('SIGKILL');
    this.child_ = undefined;
  }

  private spawnProcess_(): void {
    // In a group of its own: after Ctrl+C in a terminal the client still asks it to end in order.
    const options = { stdio: 'ignore', detached: process.platform !== 'win32' } as const;
    const child = this.command_.endsWith('.js')
      ? spawn(process.execPath, [this.command_], options)
      : spawn(this.command_, [], options);
    this.child_ = child;
    this.hasEnded = false;
    const end = (error?: Error) => {
      if (this.child_ !== child) return;
      this.child_ = undefined;
      this.hasEnded = true;
      if (error) this.listener_.onError(error);
      if (this.hasEnded) this.listener_.onExit();
    };
    child.on('exit', (code) => {
      if (this.child_ !== child || code === 0 || !this.mayRestart_()) return end();
      logger.error(`[ipc] process died and is started again: ${this.command_}`);
      this.spawnProcess_();
    });
    child.on('error', end);
  }

  private mayRestart_(): boolean {
    const now = performance.now();
    this.deaths_ = [...this.deaths_.filter((time) => now - time < restarts.within), now];
    return this.isKeptRunning_ && this.deaths_.length <= restarts.most;
  }

  private async verify_(): Promise<void> {
    logger.info(`[ipc] need verify process: ${this.command_}`);
    const copies = await this.findStaleCopies_();
    logger.info(`[ipc] process need re-spawn with illigals: ${copies.length}`);
    if (copies.length === 0) return;
    if (this.rescuing_) {
      logger.info(`[ipc] rescue process with length: ${copies.length}`);
      companionHost.onWillQuit(() => endAll(copies));
      return;
    }
    if (this.listener_.isConnected()) return;
    endAll(copies);
    logger.info(`[ipc] process re-spawn after killing: ${this.command_}`);
    this.spawnProcess_();
  }

  private async findStaleCopies_(): Promise<FoundProcess[]> {
    try {
      const found = await findProcesses(basename(this.command_).replace(/\.exe$/, ''));
      return found.filter((copy) => isStaleCopy(copy));
    } catch (error) {
      logger.error(`[ipc] checkProcessIlligal_ error: ${error}`);
      return [];
    }
  }
}

/**
 * Whether a found process is a companion that an earlier client left behind. Elsewhere than on
 * Windows and macOS none is: there the companions end when their channel has gone.
 */
export function isStaleCopy(
  { pid, ppid, bin }: FoundProcess,
  platform: NodeJS.Platform = process.platform,
): boolean {
  if (pid === process.pid || ppid === process.pid) return false;
  if (platform === 'win32') return bin.includes('ZyvoApp');
  if (platform !== 'darwin' || !existsSync(bin)) return false;
  const facts = join(bin, '..', '..', 'Info.plist');
  if (!existsSync(facts)) return false;
  // Slow to load, and every start would wait for it.
  const { parse } = requireExpr<typeof import('plist')>('plist');
  const { CFBundleIdentifier } = parse(readFileSync(facts, 'utf8')) as Record<string, string>;
  return companionBundles.includes(CFBundleIdentifier ?? '');
}

function endAll(copies: FoundProcess[]): void {
  for (const { pid } of copies) endProcess(pid);
}
