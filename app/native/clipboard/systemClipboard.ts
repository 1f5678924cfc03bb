import { execFile, spawn, type ChildProcess } from 'node:child_process';
import { promisify } from 'node:util';

const runProgram = promisify(execFile);
const PATIENCE = 2000;
/** The names of some hundred thousand files. */
const LONGEST_CONTENT = 64 * 1024 * 1024;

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
  async types(): Promise<string[] | undefined> {
    return (await this.read('TARGETS'))?.split('\n');
  }

  async read(type: string): Promise<string | undefined> {
    try {
      const question = ['-selection', 'clipboard', '-t', type, '-o'];
      const limits = { timeout: PATIENCE, maxBuffer: LONGEST_CONTENT };
      return (await runProgram('xclip', question, limits)).stdout;
    } catch {
      return undefined;
    }
  }
}
