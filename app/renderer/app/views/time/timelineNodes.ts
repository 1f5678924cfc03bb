import { toRaw } from 'vue';
import { FileNode } from '@shared/model/fileNode';

/**
 * All listed pictures, newest first. It holds them as a folder holds its files, and sorts them
 * into days: a picture's parent is its day, and the day's parent is this node.
 */
export class TimelineRootNode extends FileNode {
  private days: TimelineDayNode[] = [];

  constructor() {
    super({ dir_key: '__time__', dir_name: '__time__' });
  }

  /** In the order of their pictures; none is empty. */
  getDayNodes(): TimelineDayNode[] {
    return this.days;
  }

  override setKidNodes(nodes: readonly FileNode[]): void {
    super.setKidNodes(nodes);
    this.sortIntoDays();
  }
  override removeNodes(nodes?: readonly FileNode[]): void {
    super.removeNodes(nodes);
    this.sortIntoDays();
  }
  override removeAll(): void {
    super.removeAll();
    this.days = [];
  }

  /** Runs for every page over all pictures, so it reads them past their reactivity. */
  private sortIntoDays(): void {
    const known = new Map(this.days.map((day) => [toRaw(day).getModifyTime(), day]));
    const pictures = this.getKidNodes();
    const days: TimelineDayNode[] = [];
    for (let start = 0, end = 0; start < pictures.length; start = end) {
      const [begins, ends] = dayAround(timeOf(toRaw(pictures[start]!)));
      const day = known.get(begins) ?? new TimelineDayNode(begins, this);
      known.delete(begins);
      for (; end < pictures.length; end += 1) {
        const picture = toRaw(pictures[end]!);
        const time = timeOf(picture);
        if (time < begins || time >= ends) break;
        picture.setParent(day);
      }
      Object.assign(toRaw(day), { start, count: end - start });
      days.push(day);
    }
    this.days = days;
  }
}

/** One local calendar day; its modification time is its midnight. */
export class TimelineDayNode extends FileNode {
  /** Where its pictures stand among all. They change together with the root's list of days. */
  start = 0;
  count = 0;

  constructor(
    midnight: number,
    private readonly root: TimelineRootNode,
  ) {
    super({ dir_key: String(midnight), dir_name: '', dir_mtime: midnight });
    this.setParent(root);
  }

  override getKidNodes(): FileNode[] {
    return this.root.getKidNodes().slice(this.start, this.start + this.count);
  }
}

/** The time by which the library is sorted. */
function timeOf(picture: FileNode): number {
  return picture.getTakeTime() || picture.getCreateTime() || 0;
}

/** Not every day has 24 hours. */
function dayAround(time: number): [begins: number, ends: number] {
  const date = new Date(time);
  return [date.setHours(0, 0, 0, 0), date.setHours(24, 0, 0, 0)];
}
