import { shallowReactive } from 'vue';
import type { CommandAnswer, TorrentFile } from '@protocol';
import { fileType } from '@shared/model/fileType';

/** What the service found behind a torrent or a link, and what the user calls it. */
export type ParsedLink = CommandAnswer<'OdAddUrlTask'> & {
  type: 'torrent' | 'magnet';
  name: string;
};

/** A file of a parsed torrent or link, to be chosen or left out. */
export class OfflineFileNode {
  private readonly _type: string;
  private _offline_info: ParsedLink | undefined;
  private _selected = false;

  constructor(private readonly _ori_data: TorrentFile) {
    this._type = fileType.getTypeByName(this.getName());
    return shallowReactive(this);
  }

  /** Exactly as it came: so it goes back when the file is chosen. */
  getOriData(): TorrentFile {
    return this._ori_data;
  }
  getTorrentIndex(): number | undefined {
    return this._ori_data.torrent_index;
  }
  getSize(): number {
    return this._ori_data.filesize ?? 0;
  }
  getName(): string {
    return this._ori_data.filename ?? '';
  }
  getPath(): string {
    return this._ori_data.file_path ?? '';
  }
  getType(): string {
    return this._type;
  }
  setOfflineInfo(info: ParsedLink): void {
    this._offline_info = info;
  }
  getOfflineInfo(): ParsedLink | undefined {
    return this._offline_info;
  }
  setSelected(selected: boolean): void {
    this._selected = selected;
  }
  isSelected(): boolean {
    return this._selected;
  }
}
