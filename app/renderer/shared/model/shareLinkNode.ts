import { shallowReactive } from 'vue';
import type { ShareItem } from '@protocol';
import { serviceAddress } from '../base/serviceAddress';

const resultTexts: Record<number, string> = {
  114200: '文件已被删除，分享链接已失效',
  114503: '非法举报，分享链接已失效',
  20002: '链接已过期，分享链接已失效',
  20003: '外链使用次数已用完，分享链接已失效',
};

/** One share link. Answers a file node's questions too, for lists that mix both. */
export class ShareLinkNode {
  _selected = false;

  constructor(readonly _ori_data: ShareItem) {
    return shallowReactive(this);
  }

  getId(): string {
    return this._ori_data.share_key ?? '';
  }
  getName(): string {
    const { share_name, result = 0 } = this._ori_data;
    return share_name || resultTexts[result] || '分享链接已失效';
  }
  /** The address to open and to copy; that of a document for editing leads to its editor. */
  getRawUrl(): string {
    const { file_id: fid, pdir_key: pid } = this._ori_data.edit_file_item ?? {};
    if (!fid || !pid) return this._ori_data.raw_url ?? '';
    const query = new URLSearchParams({ edit: '1', fid, share_key: this.getId(), pid });
    return serviceAddress(`/office?${query}`);
  }
  getThumbUrl(): string {
    return this._ori_data.thumb_url ?? '';
  }
  getType(): string {
    return 'shared-link';
  }
  isDir(): boolean {
    return false;
  }
  isImage(): boolean {
    return false;
  }
  isVideo(): boolean {
    return false;
  }
  isNote(): boolean {
    return false;
  }
  isSelected(): boolean {
    return this._selected;
  }
  setSelected(selected: boolean): void {
    this._selected = selected;
  }
}
