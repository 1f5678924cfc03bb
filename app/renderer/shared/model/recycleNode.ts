import type { RecycleDirItem, RecycleFileItem, ZyvoTeamDirInfo } from '@protocol';
import { FileNode } from './fileNode';

const DAY = 24 * 60 * 60 * 1000;

/** An item of a recycle bin. */
export class RecycleNode extends FileNode {
  _remove_time: number;
  _expired_time: number;
  _team_info: ZyvoTeamDirInfo | undefined;
  private _latest_removal: number | undefined;
  private _unlisted: number | undefined;

  constructor(item: RecycleDirItem & RecycleFileItem) {
    super({ ...item, ext_info: { thumb_url: item.abstract_url, https_url: item.https_url } });
    this._remove_time = item.dir_dtime ?? item.file_dtime ?? 0;
    this._expired_time = item.dir_ttl ?? item.file_ttl ?? 0;
    this._team_info = item.team_info;
    if (this.isDir()) this._file_size = item.space ?? 0;
  }

  getRemoveTime(): number {
    return this._remove_time;
  }
  /** When the service deletes it for ever. */
  getExpiredTime(): number {
    return this._expired_time;
  }
  /** Of a bin: when the last of what it held was deleted, as the user was shown it. */
  setLatestRemoval(time: number | undefined): void {
    this._latest_removal = time;
  }
  getLatestRemoval(): number | undefined {
    return this._latest_removal;
  }
  /** Of a bin: how many follow those that it holds, if that is known. */
  setUnlisted(count: number | undefined): void {
    this._unlisted = count;
  }
  getTotal(): number | undefined {
    return this._unlisted === undefined ? undefined : this.getKidCount() + this._unlisted;
  }
  /** Of a bin that keeps items for so many days; the day that has begun still counts. */
  getDaysLeft(validPeriod: number, now = Date.now()): number {
    const spent = Math.floor(Math.max(0, now - this._remove_time) / DAY);
    return Math.max(0, validPeriod - spent);
  }
  /** Its own record, which goes back to the service unchanged. */
  override getTeamInfo(): ZyvoTeamDirInfo | undefined {
    return this._team_info;
  }
}
