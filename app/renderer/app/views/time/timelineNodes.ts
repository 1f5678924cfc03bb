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
    const before = this.getKidNodes();
    const isContinued =
      nodes.length > before.length && before.every((node, place) => node === nodes[place]);
    super.setKidNodes(nodes);
    // A further page can only add to the last day.
    this.sortIntoDays(isContinued ? Math.max(0, this.days.length - 1) : 0);
  }
  /** They may be very many, and all are pictures. */
  override getKidImages(): FileNode[] {
    return this.getKidNodes();
  }
  override removeNodes(nodes?: readonly FileNode[]): void {
    super.removeNodes(nodes);
    this.sortIntoDays();
  }
  override removeAll(): void {
    super.removeAll();
    this.days = [];
  }

  /** Behind the days that are `kept`. There may be very many pictures: it reads past their reactivity. */
  private sortIntoDays(kept = 0): void {
    const days = this.days.slice(0, kept);
    const known = new Map(this.days.slice(kept).map((day) => [toRaw(day).getModifyTime(), day]));
    const pictures = this.getKidNodes();
    const first = this.days[kept]?.start ?? 0;
    for (let start = first, end = first; start < pictures.length; start = end) {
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
