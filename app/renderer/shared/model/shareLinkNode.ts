/*
 * Answers questions about a share link straight from the service's record, with a default for most
 * fields that are missing. Setters go through `change`, which puts an altered copy in the record's
 * place. Password and remaining time each lie in two places, in the record and in its auth info;
 * the getters prefer the auth info, and the setters write both.
 */
import { shallowReactive } from 'vue';
import type { ShareItem, ZyvoShareAuthInfo } from '@protocol';
import { serviceAddress } from '../base/serviceAddress';
import type { ListItem } from './listItem';

const resultTexts: Record<number, string> = {
  114200: '文件已被删除，分享链接已失效',
  114503: '非法举报，分享链接已失效',
  20002: '链接已过期，分享链接已失效',
  20003: '外链使用次数已用完，分享链接已失效',
};

const SECRET = 0;
const OPEN = 1;
const NO_END = -1;

/** One share link. Answers a file node's questions too, for lists that mix both. */
export class ShareLinkNode {
  _selected = false;

  /** Changes replace the item, so that what shows the link follows them. */
  constructor(public _ori_data: ShareItem) {
    // Only replacing `_ori_data` or `_selected` is noticed; a write into the record itself would
    // not be.
    return shallowReactive(this);
  }

  getId(): string {
    return this._ori_data.share_key ?? '';
  }
  getShareKey(): string {
    return this.getId();
  }
  getOriData(): ShareItem {
    return this._ori_data;
  }
  update(newer: ListItem): void {
    // Takes over the record but not the selection, so a refreshed link stays selected. Both nodes
    // then share one record, which `change` copies before altering.
    this._ori_data = (newer as ShareLinkNode)._ori_data;
  }
  getName(): string {
    const { share_name, result = 0 } = this._ori_data;
    // A link without a name shows why it ended: 20002 gives the text for an expired one. A result
    // without a text, such as 0, gives the general one.
    return share_name || resultTexts[result] || '分享链接已失效';
  }
  /** The address to open and to copy; that of a document for editing leads to its editor. */
  getRawUrl(): string {
    const { file_id: fid, pdir_key: pid } = this._ori_data.edit_file_item ?? {};
    // The editor needs both ids; with either missing, the plain address is used.
    if (!fid || !pid) return this._ori_data.raw_url ?? '';
    const query = new URLSearchParams({ edit: '1', fid, share_key: this.getId(), pid });
    return serviceAddress(`/office?${query}`);
  }
  getThumbUrl(): string {
    return this._ori_data.thumb_url ?? '';
  }
  getShortUrl(): string {
    return this._ori_data.short_url ?? '';
  }
  getShareIcon(): string {
    return this._ori_data.share_icon ?? '';
  }
  /** In seconds. */
  getCreateTime(): number {
    return this._ori_data.create_time ?? 0;
  }
  getDownCount(): number {
    return this._ori_data.down_cnt ?? 0;
  }
  getViewCount(): number {
    return this._ori_data.view_cnt ?? 0;
  }
  getStoreCount(): number {
    return this._ori_data.store_cnt ?? 0;
  }
  getDirCount(): number {
    return this._ori_data.dir_count ?? 0;
  }
  getFileCount(): number {
    return this._ori_data.file_count ?? 0;
  }
  getShareFlag(): number {
    return this._ori_data.share_flag ?? 0;
  }
  getTotal(): number {
    return this.getDirCount() + this.getFileCount();
  }
  isHot(): boolean {
    return Boolean(this._ori_data.hot_share_flag);
  }

  getResult(): number | undefined {
    return this._ori_data.result;
  }
  getResultMsg(): string {
    return this._ori_data.result_msg || resultTexts[this.getResult() ?? 0] || '链接信息获取失败';
  }
  /** In seconds; -1 for a link without an end. */
  getRemainTime(): number | undefined {
    // A 0 in the auth info counts as missing here and leads to the record's own value.
    return this.getAuthInfo().remain_time || this._ori_data.remain_time;
  }
  setRemainTime(remain_time: number): void {
    // Both copies have to change: after setting 0, the getter skips the inner one and would
    // otherwise find an old time in the outer.
    this.change({ remain_time, zyvo_share_auth_info: { ...this.getAuthInfo(), remain_time } });
  }
  isExpired(): boolean {
    // An unknown time counts as no end. So -1 and undefined are not expired, while 0 and -5 are.
    const left = this.getRemainTime() ?? NO_END;
    return left !== NO_END && left <= 0;
  }
  isInvalid(): boolean {
    // A record without a result counts as invalid too, since undefined is not 0.
    return this.isExpired() || this.getResult() !== 0;
  }

  getShareType(): number | undefined {
    return this._ori_data.type;
  }
  isSecret(): boolean {
    return this.getShareType() === SECRET;
  }
  getSharePwd(): string {
    return this.getAuthInfo().pass_word || this._ori_data.share_pwd || '';
  }
  setSharePwd(share_pwd = ''): void {
    const zyvo_share_auth_info = { ...this.getAuthInfo(), pass_word: share_pwd };
    // The type follows the password: "ab12" makes the link secret, an empty one makes it open.
    this.change({ share_pwd, zyvo_share_auth_info, type: share_pwd ? SECRET : OPEN });
  }
  getAuthInfo(): ZyvoShareAuthInfo {
    return this._ori_data.zyvo_share_auth_info ?? {};
  }
  setAuthInfo(info: ZyvoShareAuthInfo): void {
    this.change({ zyvo_share_auth_info: info });
    // Brings the outer password and the type into line with the new info. Without a password in it
    // the link becomes open, and the old outer password is emptied, which `getSharePwd` would
    // otherwise fall back on.
    this.setSharePwd(info.pass_word);
  }
  getTopAuthLevel(): number | undefined {
    return this._ori_data.top_auth_level;
  }

  canPreview(): boolean {
    return false;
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

  private change(fields: ShareItem): void {
    this._ori_data = { ...this._ori_data, ...fields };
  }
}
