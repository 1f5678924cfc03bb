import type { DirDetailInfo, DirItem, FileItem, ItemExtInfo, ZyvoTeamDirInfo } from '@protocol';
import { constants } from '../base/constants';
import { fileType } from './fileType';
import { format } from '../base/format';

/** A folder or a file as the service sends it. Only a placeholder has no times and no size. */
export type NodeItem = DirItem & FileItem;

/** What the service says of one file or folder, and the questions that its name and kind answer. */
export class FileRecord {
  _is_dir: boolean;
  _ori_data: NodeItem;
  _id: string;
  _pdir_key: string | undefined;
  _ppdir_key: string | undefined;
  _name: string;
  _mtime: number;
  _ctime: number;
  _file_size: number;
  _file_cursize: number | undefined;
  _file_sha: string | undefined;
  _file_md5: string | undefined;
  _ext_info: ItemExtInfo;
  _zyvo_team_dir_info: ZyvoTeamDirInfo | undefined;
  _dir_detail_info: DirDetailInfo | undefined;
  _readability_size: string | number;
  _type: string;
  _ext: string;

  /** A folder exactly when the item has a `dir_key`. */
  constructor(item: NodeItem) {
    const isFolder = Boolean(item.dir_key);
    this._is_dir = isFolder;
    this._ori_data = item;
    this._ext_info = item.ext_info ?? {};
    this._zyvo_team_dir_info = item.zyvo_team_dir_info;
    this._pdir_key = item.pdir_key;
    if (isFolder) {
      const total = item.dir_detail_info?.total_file_size;
      this._id = item.dir_key ?? '';
      this._ppdir_key = item.ppdir_key ?? '';
      this._name = item.dir_name ?? '';
      this._mtime = item.dir_mtime!;
      this._ctime = item.dir_ctime!;
      this._dir_detail_info = item.dir_detail_info;
      this._file_size = total || 0;
      this._readability_size = typeof total === 'number' ? format.size(total, 2) : 0;
    } else {
      this._id = item.file_id ?? '';
      this._ppdir_key = item.ppdir_key;
      this._name = item.filename || item.file_name || '';
      this._mtime = item.file_mtime!;
      this._ctime = item.file_ctime!;
      this._file_size = this._ext_info.is_morvane_docs ? -1 : item.file_size!;
      this._file_cursize = item.file_cursize;
      this._file_sha = item.file_sha;
      this._file_md5 = item.file_md5;
      this._readability_size = format.size(this._file_size, 2);
    }
    this._ext = this.extByName();
    this._type = this.typeByName();
  }

  /** A folder has none, whatever its name: "photos.zip" isn't unpacked, nor "x.docx" edited. */
  private extByName(): string {
    return this._is_dir ? '' : fileType.getExtByName(this._name);
  }

  private typeByName(): string {
    const { is_morvane_docs, morvane_docs_info } = this._ext_info;
    return is_morvane_docs
      ? fileType.getTypeByMorvaneDocType(morvane_docs_info?.doc_type)
      : fileType.getTypeByName(this._name, this._is_dir);
  }

  isDir(): boolean {
    return this._is_dir;
  }
  isImage(): boolean {
    return this._type === 'pic';
  }
  isNote(): boolean {
    return false;
  }
  isVideo(): boolean {
    return this._type === 'video' || this._type === 'flv';
  }
  isExifPic(): boolean {
    return this.isImage();
  }
  isAudio(): boolean {
    return this._type === 'audio';
  }
  isPreviewDoc(): boolean {
    return ['pdf', 'txt'].includes(lower(this._type));
  }
  isOfficeDoc(): boolean {
    return officeTypes.has(lower(this._type));
  }
  /** No office document can be edited online. */
  isOfficeEditDoc(): boolean {
    return false;
  }
  /** Programs of this computer can edit it. */
  isLocalDocument(): boolean {
    return (this.isOfficeDoc() || this.isNativeEditType()) && !this.isMorvaneDoc();
  }
  /** A click in the drive opens it with such a program. */
  isNativeEditType(): boolean {
    const extension = lower(this._ext);
    return extension === 'txt' || officeTypes.has(extension);
  }
  isWindowsExecutableFile(): boolean {
    return executableExtensions.has(lower(this._ext));
  }
  isMorvaneDoc(): boolean {
    return Boolean(this._ext_info.is_morvane_docs);
  }
  isCompress(): boolean {
    return ['rar', 'zip', '7z'].includes(lower(this._ext));
  }
  isPdf(): boolean {
    return this._ext === 'pdf';
  }
  /** Its upload was never finished. */
  isBroken(): boolean {
    return this._file_cursize !== undefined && this._file_cursize < this._file_size;
  }
  isEmptyFile(): boolean {
    return this._file_size === 0;
  }
  canPreview(): boolean {
    return this.previewPriority() || this.isPreviewDoc();
  }
  previewPriority(): boolean {
    return this.isImage() || this.isVideo() || this.isMorvaneDoc() || this.isCompress();
  }

  /** A folder into which others can put files. */
  isInboxDir(): boolean {
    return Boolean(this._ext_info.inbox_key || (this._ext_info.dir_bit_flag ?? 0) & 1);
  }
  setInboxDir(inboxKey?: string): void {
    if (inboxKey) this._ext_info = { ...this._ext_info, inbox_key: inboxKey };
  }
  isInboxClose(): boolean {
    return Boolean(this._ext_info.is_user_close_inbox);
  }
  setInboxClose(isClosed: boolean): void {
    this._ext_info = { ...this._ext_info, is_user_close_inbox: isClosed };
  }

  getName(): string {
    return this._name;
  }
  setName(name: string): void {
    if (name === this._name) return;
    this._name = name;
    this._ext = this.extByName();
    this._type = this.typeByName();
  }
  /** Without the last extension. */
  getNameNoExt(): string {
    return this.isDir() ? this._name : this._name.replace(/(?<=.)\.\w+$/s, '');
  }
  getType(): string {
    return this._type;
  }
  getExt(): string {
    return this._ext;
  }
  setSize(size: number): void {
    this._file_size = size;
    this._readability_size = format.size(size, 2);
  }
  getSize(): number {
    return this._file_size;
  }
  getCurSize(): number | undefined {
    return this._file_cursize;
  }
  getReadabilitySize(): string | number {
    return this._readability_size;
  }
  getModifyTime(): number {
    return this._mtime;
  }
  getCreateTime(): number {
    return this._ctime;
  }
  getFileSha(): string | undefined {
    return this._file_sha;
  }
  getFileMd5(): string | undefined {
    return this._file_md5;
  }
  /** A video's duration in seconds. */
  getLongTime(): number {
    return (this._ext_info.long_time || 0) / 1000;
  }
  getTakeTime(): number | undefined {
    return this._ext_info.take_time;
  }
  getExtInfo(): ItemExtInfo {
    return this._ext_info;
  }
  getDirDetailInfo(): DirDetailInfo | undefined {
    return this._dir_detail_info;
  }
  /** The item as the service sent it. */
  getOriData(): NodeItem {
    return this._ori_data;
  }
  /** Whose it is. `getOwnerNickname` names who has brought a file's present content. */
  getOwnerUin(): number | undefined {
    return this._ext_info.owner_uin ?? this._ext_info.upload_uin;
  }
  getOwnerNickname(): string | undefined {
    return this.isDir() ? this._ext_info.owner_nickname : this._ext_info.upload_nickname;
  }

  /** Of a picture or a video; empty when there is none. */
  getThumbUrl(size?: number): string {
    const isImage = this.isImage();
    if (!isImage && !this.isVideo()) return '';
    const { https_url: secure, thumb_url: plain } = this._ext_info;
    // Asking for the protocol reads the cookies, which is too slow for every tile of a scrolling list.
    const address = (secure === plain || constants.IS_HTTPS ? secure : plain || secure) || '';
    if (!address) {
      console.debug(`getThumbUrl ${this._id} is empty`);
      return '';
    }
    if (!isImage) return `${address}/${size ?? 64}`;
    if (!size) return address;
    return `${address}${address.includes('?') ? '&' : '?'}size=${size}`;
  }
}

const officeTypes = words('xls xlsx doc docx ppt pptx');
const executableExtensions = words('exe bat sys com dll ocx msi scr py js');

function words(text: string): Set<string> {
  return new Set(text.split(' '));
}

function lower(text: string): string {
  return text.toLowerCase();
}
