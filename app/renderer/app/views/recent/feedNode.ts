import { shallowReactive } from 'vue';
import type { FeedDetail, FeedItem } from '@protocol';
import { FileNode } from '@shared/model/fileNode';
import type { ListItem } from '@shared/model/listItem';
import { NoteNode } from '@shared/model/noteNode';
import { ShareLinkNode } from '@shared/model/shareLinkNode';
import { groupTitle } from '@kit';
import type { DayFeed } from './dayFeed';

export type FeedKid = FileNode | NoteNode | ShareLinkNode;

/** One activity with the items that it concerns, which are of one kind. Reactive. */
export class FeedNode implements ListItem {
  private kids: FeedKid[] = [];
  /** Of all items ever held: a page on its way doesn't bring back what was removed. */
  private knownIds = new Set<string>();
  private counts: Record<'files' | 'pictures' | 'videos' | 'notes' | 'folders', number>;
  private localVersion = '';
  private loadDone = false;
  private selected = false;

  constructor(
    private item: FeedItem,
    private readonly parent: DayFeed,
  ) {
    this.counts = {
      files: item.file_total_num ?? 0,
      pictures: item.file_pic_num ?? 0,
      videos: item.file_video_num ?? 0,
      notes: item.note_total_num ?? 0,
      folders: item.dir_total_num ?? 0,
    };
    this.loadDone = this.getItemCount() === 1;
    const self = shallowReactive(this);
    self.addDetailNodes(item.feed_detail);
    return self;
  }

  /**
   * The activity was listed anew, with its first items. Files that are known stay the same; further
   * ones stay as long as there is no other number of them.
   */
  update(newer: FeedNode): void {
    const held = new Map(this.kids.map((kid) => [kid.getId(), kid]));
    const kids = newer.kids.map((kid) => {
      const known = held.get(kid.getId());
      if (!(known instanceof FileNode && kid instanceof FileNode)) return kid;
      known.update(kid);
      return known;
    });
    const isSame =
      newer.getItemCount() === this.getItemCount() &&
      kids.every((kid, place) => kid.getId() === this.kids[place]?.getId());
    const { item, knownIds, counts, localVersion, loadDone } = newer;
    if (isSame) Object.assign(this, { item, kids: [...kids, ...this.kids.slice(kids.length)] });
    else Object.assign(this, { kids, item, knownIds, counts, localVersion, loadDone });
    this.adopt(kids);
  }

  getId(): string {
    return String(this.item.feed_id);
  }
  /** That of its one item, or how many it has. */
  getName(): string {
    const { files, pictures, videos, notes, folders } = this.counts;
    if (!this.isGroup()) return this.kids[0]?.getName() ?? '';
    if (pictures + videos > 0) return groupTitle(pictures, videos);
    if (this.isShare()) return `${this.kids.length}个分享链接`;
    if (this.isNote()) return `${notes}篇笔记`;
    return folders > 0 ? `${folders}个文件夹` : `${files}个文件`;
  }
  getModifyTime(): number {
    return this.item.feed_mtime ?? 0;
  }
  getDesc(): string {
    return this.item.feed_desc ?? '';
  }
  /** With those that are not held yet. */
  getItemCount(): number {
    const { files, pictures, videos, notes, folders } = this.counts;
    return pictures + videos || files + notes + folders;
  }
  getPicNum(): number {
    return this.counts.pictures;
  }
  getVideoNum(): number {
    return this.counts.videos;
  }
  getParent(): DayFeed {
    return this.parent;
  }

  isRenaming(): boolean {
    return this.getKidFiles().some((file) => file.isRenaming());
  }

  isGroup(): boolean {
    return this.kids.length > 1;
  }
  isFile(): boolean {
    return this.kids[0] instanceof FileNode;
  }
  isNote(): boolean {
    return this.kids[0] instanceof NoteNode;
  }
  isShare(): boolean {
    return this.kids[0] instanceof ShareLinkNode;
  }

  getKidNodes(): FeedKid[] {
    return this.kids;
  }
  getKidFiles(): FileNode[] {
    return this.kids.filter((kid) => kid instanceof FileNode);
  }
  getKidImages(): FileNode[] {
    return this.getKidFiles().filter((kid) => kid.isImage());
  }

  /** Takes the first of the record's lists that holds anything. */
  addDetailNodes(detail: FeedDetail = {}): void {
    this.addNodes(kidsOf(detail));
  }
  private addNodes(kids: readonly FeedKid[]): void {
    const added = kids.filter(
      (kid) => !this.knownIds.has(kid.getId()) && this.knownIds.add(kid.getId()),
    );
    this.adopt(added);
    this.kids = [...this.kids, ...added];
  }
  private adopt(kids: readonly FeedKid[]): void {
    for (const kid of kids) {
      if (!(kid instanceof ShareLinkNode)) kid.setParent(this as unknown as FileNode);
    }
  }

  /** The activity as it was listed. Its further pages bring what the row counts, and nothing newer. */
  asListed(): FeedNode {
    const listed = new FeedNode(this.item, this.parent);
    listed.setLocalVersion(this.item.version ?? '');
    return listed;
  }
  /** Holds these items, too, and answers them without what was removed meanwhile. */
  hold(kids: readonly FeedKid[]): FeedKid[] {
    this.addNodes(kids);
    const ids = new Set(kids.map((kid) => kid.getId()));
    return this.kids.filter((kid) => ids.has(kid.getId()));
  }

  /** The counts follow. */
  removeNodes(nodes: readonly FeedKid[]): void {
    const ids = new Set(nodes.map((node) => node.getId()));
    const gone = this.kids.filter((kid) => ids.has(kid.getId()));
    if (gone.length === 0) return;
    const less = (count: number, isCounted: (kid: FeedKid) => boolean) =>
      Math.max(0, count - gone.filter(isCounted).length);
    const { files, pictures, videos, notes, folders } = this.counts;
    this.counts = {
      files: less(files, (kid) => !kid.isDir()),
      pictures: less(pictures, (kid) => !kid.isVideo()),
      videos: less(videos, (kid) => kid.isVideo()),
      notes: less(notes, (kid) => kid.isNote()),
      folders: less(folders, (kid) => kid.isDir()),
    };
    this.kids = this.kids.filter((kid) => !ids.has(kid.getId()));
  }

  getLocalVersion(): string {
    return this.localVersion;
  }
  setLocalVersion(version: string): void {
    this.localVersion = version;
  }
  /** All its items are held. */
  isLoadDone(): boolean {
    return this.loadDone;
  }
  setLoadDone(done: boolean): void {
    this.loadDone = done;
  }
  isSelected(): boolean {
    return this.selected;
  }
  setSelected(selected: boolean): void {
    this.selected = selected;
  }
}

function kidsOf({ dir_list, file_list, note_list, share_list }: FeedDetail): FeedKid[] {
  if (dir_list?.length) return dir_list.map((item) => new FileNode(item));
  if (file_list?.length) return file_list.map((item) => new FileNode(item));
  if (note_list?.length) return note_list.map((item) => new NoteNode(item));
  return share_list?.map((item) => new ShareLinkNode(item)) ?? [];
}
