import { execFileSync, spawn, type ChildProcess } from 'node:child_process';

const PATIENCE = 2000;

/** The window system's clipboard, through its command-line tool. Without one it stays empty. */
export class SystemClipboard {
  private holder?: ChildProcess;

  constructor() {
    process.once('exit', () => this.release());
  }

  /** `lost` is called when another program takes the clipboard, never for a later `offer`. */
  offer(type: string, content: string, lost: () => void): void {
    this.release();
    const holder = spawn('xclip', ['-quiet', '-selection', 'clipboard', '-t', type, '-i'], {
      stdio: ['pipe', 'ignore', 'ignore'],
    });
    this.holder = holder;
    let isMissing = false;
    holder.on('error', () => (isMissing = true));
    holder.on('close', () => {
      if (this.holder !== holder) return;
      this.holder = undefined;
      if (!isMissing && holder.exitCode === 0) lost();
    });
    holder.stdin!.on('error', () => {});
    holder.stdin!.end(content);
    holder.unref();
  }

  /** Until another program takes the clipboard. */
  isOffering(): boolean {
    return this.holder !== undefined;
  }

  /** Gives up what this program offers. */
  release(): void {
    const { holder } = this;
    this.holder = undefined;
    holder?.kill();
  }

  /** The offered types, one a line; nothing when the clipboard can't be read. */
  types(): string[] | undefined {
    return this.read('TARGETS')?.split('\n');
  }

  read(type: string): string | undefined {
    try {
      return execFileSync('xclip', ['-selection', 'clipboard', '-t', type, '-o'], {
        encoding: 'utf8',
        timeout: PATIENCE,
        stdio: ['ignore', 'pipe', 'ignore'],
      });
    } catch {
      return undefined;
    }
  }
}
