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
  private own_?: Placeholder;

  constructor(private readonly system_ = new SystemClipboard()) {}

  copy(id: number): void {
    this.offer_({ type: 'placeHolder', context: id }, () => {});
  }

  cut(id: number, _pasted: (id: number, folder: string) => void, abandoned: () => void): void {
    this.offer_({ type: 'cutPlaceHolder', context: id }, abandoned);
  }

  async getPasteValue(): Promise<ClipboardPasteValue> {
    if (this.own_ && this.system_.isOffering()) return this.own_;
    const types = await this.system_.types();
    if (!types) return this.own_ ?? { type: 'none' };
    const list = types.includes(FILES) && (await this.system_.read(FILES));
    const paths = localPaths(list || '');
    return paths.length > 0 ? { type: 'file', context: paths } : { type: 'none' };
  }

  async paste(): Promise<ClipboardPaste> {
    const value = await this.getPasteValue();
    const done = (error?: unknown) => {
      if (value.type === 'cutPlaceHolder' && !error && this.own_ === value) this.destroy();
    };
    return { ...value, done };
  }

  destroy(): void {
    this.own_ = undefined;
    this.system_.release();
  }

  private offer_(placeholder: Placeholder, abandoned: () => void): void {
    this.own_ = placeholder;
    this.system_.offer(PLACEHOLDER, 'items', () => {
      this.own_ = undefined;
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
