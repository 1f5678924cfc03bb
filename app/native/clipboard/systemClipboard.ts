import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { ClipboardOwner, type Formats } from './clipboardOwner';

const runProgram = promisify(execFile);
const PATIENCE = 2000;
/** The names of some hundred thousand files. */
const LONGEST_CONTENT = 64 * 1024 * 1024;

/** The window system's clipboard. Without one, or its command-line tool for reading, it stays empty. */
export class SystemClipboard {
  private owner?: Promise<ClipboardOwner | undefined>;

  /** `lost` is called when another program takes or empties the clipboard, never for a later `offer`. */
  offer(formats: Formats, lost: () => void): void {
    this.owner ??= ClipboardOwner.open();
    void this.owner.then((owner) => owner?.offer(formats, lost));
  }

  /** Gives up what this program offers. */
  release(): void {
    void this.owner?.then((owner) => owner?.release());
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
