import { FileClipboard as LinuxFileClipboard } from '../clipboard';

/** What a paste would bring: cloud items by the id they were copied under, or local files. */
export type ClipboardPasteValue =
  | { type: 'none'; context?: undefined }
  | { type: 'file'; context: string[] }
  | { type: 'placeHolder' | 'cutPlaceHolder'; context: number };

export type ClipboardPaste = ClipboardPasteValue & { done: (result?: unknown) => void };

/** The system clipboard's files, among them placeholders of cloud items. */
export interface FileClipboard {
  /** `pasted` is called each time the placeholder is pasted into a folder of the file manager. */
  copy(id: number, pasted: (id: number, folder: string) => void): void;
  /** `abandoned` is called when something else takes the clipboard before the paste has ended. */
  cut(id: number, pasted: (id: number, folder: string) => void, abandoned: () => void): void;
  getPasteValue(): Promise<ClipboardPasteValue>;
  /** `done` is told how the paste ended. */
  paste(): Promise<ClipboardPaste>;
  /** The files that another program is dragging right now. */
  draggedFiles(): Promise<string[]>;
  destroy(): void;
}

/** Nothing on systems without a file clipboard. */
export function loadFileClipboard(
  platform: NodeJS.Platform = process.platform,
): FileClipboard | undefined {
  return platform === 'linux' ? new LinuxFileClipboard() : undefined;
}
