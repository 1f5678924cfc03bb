/*
 * Presents the record of a shared group as a folder node. The folder part goes to the base class,
 * while the whole record stays here to answer for members, description and flags. `groupOf` leads
 * from a listed item up to its group, whose `getOwner` gives the pair of owner and folder key.
 */
import type { ShareDirOpInfo, ShareDirRecord, ShareDirUser } from '@protocol';
import type { GroupOwner } from '../requests/shareService';
import { FileNode, type NodeOptions } from './fileNode';

/** A shared group: a folder with members, whose content the service finds by its owner record. */
export class ShareDirNode extends FileNode {
  _record: ShareDirRecord;

  constructor(record: ShareDirRecord, options: NodeOptions = {}) {
    const { dir_item: item = {}, create_user: creator } = record;
    // The creator stands in only where the item names no owner. This object is spread last below,
    // so that the item's own `ext_info` can't displace it.
    const ext_info = { ...item.ext_info, owner_uin: item.ext_info?.owner_uin ?? creator?.uin };
    super({ ...item, ...options, ext_info });
    this._record = record;
  }

  isShareDir(): boolean {
    return true;
  }
  getOwner(): GroupOwner {
    return { share_root_dir_uin: this.getOwnerUin() ?? 0, share_root_dir_key: this.getId() };
  }
  getCreateUser(): ShareDirUser | undefined {
    return this._record.create_user;
  }
  getDirDesc(): string | undefined {
    return this._record.dir_desc;
  }
  getDirType(): number | undefined {
    return this._record.dir_type;
  }
  getFileCount(): number {
    return this._record.file_count ?? 0;
  }
  getUserCount(): number {
    return this._record.user_count ?? 0;
  }
  getUserList(): ShareDirUser[] {
    return this._record.user_list ?? [];
  }
  getRecentOpInfo(): ShareDirOpInfo {
    return this._record.recent_op_info ?? {};
  }
  hasRedDot(): boolean {
    return this._record.has_red_dot === 1;
  }
  clearRedDot(): void {
    // Replaces the record, so the object that the constructor was given keeps its flag.
    this._record = { ...this._record, has_red_dot: 0 };
  }
  isInTop(): boolean {
    return this._record.top_flag === 1;
  }
}

/** The group in which a listed item lies, or which it is. */
export function groupOf(node: FileNode | undefined): ShareDirNode | undefined {
  // Climbs from parent to parent and stops at the nearest group, which may be the node itself;
  // undefined when the top is reached without one.
  return !node || node instanceof ShareDirNode ? node : groupOf(node.getParent?.());
}
