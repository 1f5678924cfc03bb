import { randomUUID } from 'node:crypto';
import { fileURLToPath } from 'node:url';
import type {
  ClipboardPaste,
  ClipboardPasteValue,
  FileClipboard as Clipboard,
} from '../sdk/clipboard';
import { SystemClipboard } from './systemClipboard';

const FILES = 'text/uri-list';
/** Only this client understands its placeholders: other programs see nothing to paste. */
const PLACEHOLDER = 'application/x-zyvo-items';

type Placeholder = Extract<ClipboardPasteValue, { context: number }>;

/**
 * Files on the clipboard of a Linux desktop. No file manager there tells where it pastes, so the
 * placeholders of cloud items can be pasted inside the client only.
 */
export class FileClipboard implements Clipboard {
  /** Tells this run's placeholders from those that an earlier one left behind. */
  private readonly run = randomUUID();
  private own?: Placeholder;

  constructor(private readonly system = new SystemClipboard()) {}

  copy(id: number): void {
    this.offer({ type: 'placeHolder', context: id }, () => {});
  }

  cut(id: number, _pasted: (id: number, folder: string) => void, abandoned: () => void): void {
    this.offer({ type: 'cutPlaceHolder', context: id }, abandoned);
  }

  getPasteValue(): ClipboardPasteValue {
    const types = this.system.types();
    if (!types) return this.own ?? { type: 'none' };
    if (types.includes(PLACEHOLDER)) {
      return this.own && this.system.read(PLACEHOLDER) === this.run ? this.own : { type: 'none' };
    }
    const paths = types.includes(FILES) ? localPaths(this.system.read(FILES) ?? '') : [];
    return paths.length > 0 ? { type: 'file', context: paths } : { type: 'none' };
  }

  async paste(): Promise<ClipboardPaste> {
    const value = this.getPasteValue();
    const done = (error?: unknown) => {
      if (value.type === 'cutPlaceHolder' && !error && this.own === value) this.destroy();
    };
    return { ...value, done };
  }

  destroy(): void {
    this.own = undefined;
    this.system.release();
  }

  private offer(placeholder: Placeholder, abandoned: () => void): void {
    this.own = placeholder;
    this.system.offer(PLACEHOLDER, this.run, () => {
      this.own = undefined;
      abandoned();
    });
  }
}

function localPaths(list: string): string[] {
  return list
    .split(/\r?\n/)
    .filter((line) => line.startsWith('file://'))
    .flatMap((address) => {
      try {
        return [fileURLToPath(address)];
      } catch {
        return [];
      }
    });
}
