import { markRaw } from 'vue';
import type { ItemExtInfo } from '@protocol';
import { FileNode, type NodeOptions } from '@shared/model/fileNode';
import type { NodeItem } from '@shared/model/fileRecord';
import type { ErrorInfo } from '@transfer/tasks/vocabulary';
import { exifReader } from './exifReader';
import { videoDurationProbe } from './videoDurationProbe';

const LONGEST_EXTRACTION = 1000;

export interface UploadNodeOptions extends NodeOptions {
  /** Below the chosen folder, parts joined by "/". */
  relative_path?: string;
  total_size?: number;
  max_level?: number;
  extra_info?: Record<string, unknown>;
  is_sub_file?: boolean;
  /** The kind of destination; it names the processor. */
  category?: string;
}

/** A file or folder that the page itself was given, on its way into the cloud. */
export class UploadFileNode extends FileNode {
  _relative_path: string | undefined;
  _total_size: number | undefined;
  _max_level: number | undefined;
  _extra_info: Record<string, unknown>;
  _is_sub_file: boolean;
  _category: string;
  _error_info: ErrorInfo | undefined;
  _raw_file: File | undefined;
  _raw_form: HTMLFormElement | undefined;
  _has_extract_done = false;

  constructor(item: NodeItem & UploadNodeOptions) {
    super(item);
    this._relative_path = item.relative_path;
    this._total_size = item.total_size;
    this._max_level = item.max_level;
    this._extra_info = item.extra_info ?? {};
    this._is_sub_file = item.is_sub_file ?? false;
    this._category = item.category ?? 'normal';
  }

  isSubFile(): boolean {
    return this._is_sub_file;
  }
  getRelativePath(): string | undefined {
    return this._relative_path;
  }
  getCategory(): string {
    return this._category;
  }
  setCategory(category: string): void {
    this._category = category;
  }
  setRawFile(file: File): void {
    this._raw_file = file;
  }
  getRawFile(): File | undefined {
    return this._raw_file;
  }
  setRawForm(form: HTMLFormElement | undefined): void {
    this._raw_form = form;
  }
  getRawForm(): HTMLFormElement | undefined {
    return this._raw_form;
  }
  setTotalSize(size: number): void {
    this._total_size = size;
  }
  getTotalSize(): number | undefined {
    return this._total_size;
  }
  setMaxLevel(level: number): void {
    this._max_level = level;
  }
  getMaxLevel(): number | undefined {
    return this._max_level;
  }
  override setPPdirKey(key?: string): void {
    this._ppdir_key = key;
  }
  override setPdirKey(key?: string): void {
    this._pdir_key = key;
  }
  setErrorInfo(error: ErrorInfo): void {
    this._error_info = error;
  }
  getErrorInfo(): ErrorInfo | undefined {
    return this._error_info;
  }

  /** Calls back exactly once: with a picture's or video's details, or after a second without. */
  extractExtInfo(callback: (info?: ItemExtInfo) => void): void {
    if (this._has_extract_done) return callback(this._ext_info);
    let isLate = false;
    const guard = setTimeout(() => {
      isLate = true;
      callback();
    }, LONGEST_EXTRACTION);
    const take = (info: ItemExtInfo) => {
      if (isLate) return;
      clearTimeout(guard);
      this._ext_info = info;
      this._has_extract_done = true;
      callback(info);
    };
    const file = this._raw_file;
    if (file && this.isImage()) exifReader.getExifByFile(file, take);
    else if (file && this.isVideo()) {
      videoDurationProbe.getLongTimeByFile(file, (long_time) =>
        take(long_time ? { ...this._ext_info, long_time } : this._ext_info),
      );
    }
  }

  setExtraInfo(fields: Record<string, unknown>): void {
    Object.assign(this._extra_info, fields);
  }
  getExtraInfo(): Record<string, unknown> {
    return this._extra_info;
  }
  override getKidDirs(): UploadFileNode[] {
    return super.getKidDirs() as UploadFileNode[];
  }
  override getKidFiles(): UploadFileNode[] {
    return super.getKidFiles() as UploadFileNode[];
  }
}

// No view shows these nodes, and a chosen folder can hold very many.
markRaw(UploadFileNode.prototype);
