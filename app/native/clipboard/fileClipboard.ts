/*
 * Offers cloud items on the desktop's clipboard and reads what may be pasted into the cloud. Each
 * offer remembers its items in `own_` and puts out a placeholder file, whose move by a file
 * manager reports the target folder. When the clipboard is lost, the content left there and the
 * placeholder's state decide whether the items are offered again or given up. These answers come
 * late, so each compares `own_` with the items it began with before it changes anything.
 */
import { pathToFileURL } from 'node:url';
import { localPath } from '@base/localPath';
import { readFileList } from '@base/x11/fileList';
import { Placeholders, type Placeholder } from '../landing';
import type {
  ClipboardPaste,
  ClipboardPasteValue,
  FileClipboard as Clipboard,
} from '../api/clipboard';
import { SystemClipboard } from './systemClipboard';

const FILES = 'text/uri-list';
/** Marks what a client offers; only that very client can paste it into a cloud folder. */
const OWN_ITEMS = 'application/x-zyvo-items';

/**
 * The values with a number as context, which stand for cloud items; `file` carries paths instead.
 */
type Items = Extract<ClipboardPasteValue, { context: number }>;
type Pasted = (id: number, folder: string) => void;

/**
 * Files on the clipboard of a Linux desktop. File managers find a file there that was cut, in place of
 * the cloud items, and `Placeholder` tells into which folder they move it.
 */
export class FileClipboard implements Clipboard {
  /**
   * Compared by identity: two copies of the same id are different offers.
   */
  private own_?: Items;
  private readonly placeholders_ = Placeholders.make('clipboard');
  private placeholder_?: Placeholder;

  constructor(private readonly system_ = new SystemClipboard()) {}

  copy(id: number, pasted: Pasted): void {
    this.offer_({ type: 'placeHolder', context: id }, pasted, () => {});
  }

  cut(id: number, pasted: Pasted, abandoned: () => void): void {
    this.offer_({ type: 'cutPlaceHolder', context: id }, pasted, abandoned);
  }

  async getPasteValue(): Promise<ClipboardPasteValue> {
    if (this.own_) return this.own_;
    const types = (await this.system_.types()) ?? [];
    // The mark without `own_` means another client's items, which can't be pasted here, so the
    // file list isn't even read.
    const files = types.includes(OWN_ITEMS) ? [] : await this.readPaths_(types);
    const paths = files.filter((path) => !this.isPlaceholder_(path));
    return paths.length > 0 ? { type: 'file', context: paths } : { type: 'none' };
  }

  async paste(): Promise<ClipboardPaste> {
    const value = await this.getPasteValue();
    // Nothing happens if another copy or cut has replaced `value` while the paste ran.
    const done = (error?: unknown) => {
      if (value.type === 'cutPlaceHolder' && !error && this.own_ === value) this.destroy();
    };
    return { ...value, done };
  }

  async draggedFiles(): Promise<string[]> {
    return pathsOf(await readFileList());
  }

  /**
   * Drops the offer without calling `abandoned`.
   */
  destroy(): void {
    this.own_ = undefined;
    this.system_.release();
  }

  private offer_(items: Items, pasted: Pasted, abandoned: () => void): void {
    this.own_ = items;
    this.placeholder_ = this.placeholders_?.standFor((folder) => {
      pasted(items.context, folder);
      if (items.type === 'cutPlaceHolder' && this.own_ === items) this.destroy();
    });
    // Passes the same `items` object on, so that identity checks begun earlier still hold, but
    // makes a new placeholder.
    const offerAgain = () => this.offer_(items, pasted, abandoned);
    this.system_.offer(this.formats_(), () => void this.lost_(items, offerAgain, abandoned));
  }

  private formats_(): Record<string, string> {
    if (!this.placeholder_) return { [OWN_ITEMS]: '' };
    const address = pathToFileURL(this.placeholder_.path).href;
    // It says `cut` for copied items too, because only a move of the placeholder tells the folder.
    return {
      [OWN_ITEMS]: '',
      [FILES]: `${address}\r\n`,
      'x-special/gnome-copied-files': `cut\n${address}`,
      'x-special/mate-copied-files': `cut\n${address}`,
      'application/x-kde-cutselection': '1',
    };
  }

  private async lost_(items: Items, offerAgain: () => void, abandoned: () => void): Promise<void> {
    // An empty clipboard alone proves no paste, so the placeholder must also be on its way.
    // Without a placeholder this is false, and the items count as abandoned.
    const isPasted =
      (await this.isLeftByPaste_()) &&
      (await this.placeholder_?.isBeingTaken()) &&
      // Something else may have been copied meanwhile.
      (await this.isLeftByPaste_());
    // During the waits a newer offer, or `destroy` after a finished cut, may have taken over; then
    // there is nothing to give up.
    if (this.own_ !== items) return;
    if (isPasted) return offerAgain();
    this.own_ = undefined;
    abandoned();
  }

  /** After a paste some file managers empty the clipboard, or put there what they have moved. */
  private async isLeftByPaste_(): Promise<boolean> {
    // No types means emptied or unreadable; both count as possibly left by a paste.
    const types = await this.system_.types();
    return !types || (await this.readPaths_(types)).some((path) => this.isPlaceholder_(path));
  }

  private isPlaceholder_(path: string): boolean {
    return this.placeholders_?.has(path) ?? false;
  }

  private async readPaths_(types: string[]): Promise<string[]> {
    const list = types.includes(FILES) && (await this.system_.read(FILES));
    return pathsOf(list || '');
  }
}

/**
 * Accepts both line endings; lines that name no local file add nothing.
 */
function pathsOf(list: string): string[] {
  return list.split(/\r?\n/).flatMap(localPath);
}
