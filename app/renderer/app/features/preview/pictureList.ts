import type { FileNode } from '@shared/model/fileNode';

/** The pictures of an open viewer and the place in them. It grows with its source, and only at its end. */
export class PictureList {
  fileNodes: readonly FileNode[] = [];
  curIndex = 0;
  /** Also those that were deleted since. */
  private readonly known = new Set<string>();

  constructor(first: FileNode, pictures: readonly FileNode[]) {
    const holdsFirst = pictures.some((picture) => picture.getId() === first.getId());
    this.add(holdsFirst ? pictures : [first, ...pictures]);
    this.curIndex = this.indexOf(first);
  }

  /** One that was listed anew may be another object, and only that is an item of the view. */
  add(pictures: readonly FileNode[]): void {
    const latest = new Map(pictures.map((picture) => [picture.getId(), picture]));
    const known = this.fileNodes.map((picture) => latest.get(picture.getId()) ?? picture);
    const fresh = pictures.filter((picture) => {
      const isFresh = !this.known.has(picture.getId());
      this.known.add(picture.getId());
      return isFresh;
    });
    this.fileNodes = [...known, ...fresh];
  }

  /** The picture on show or, where these lack it, the one that stands in its place. */
  nearestOf(pictures: readonly FileNode[]): FileNode | undefined {
    this.add(pictures);
    const held = new Set(pictures);
    const isHeld = (picture: FileNode) => held.has(picture);
    const behind = this.fileNodes.slice(this.curIndex);
    const ahead = this.fileNodes.slice(0, this.curIndex);
    return behind.find(isHeld) ?? ahead.findLast(isHeld) ?? behind[0];
  }

  /** The picture on show stays on show, unless it is this one. */
  remove(picture: FileNode): void {
    const index = this.indexOf(picture);
    if (index < 0) return;
    this.fileNodes = this.fileNodes.filter((_other, place) => place !== index);
    this.goto(index < this.curIndex ? this.curIndex - 1 : this.curIndex);
  }

  goto(index: number): void {
    this.curIndex = Math.max(0, Math.min(index, this.fileNodes.length - 1));
  }

  private indexOf(picture: FileNode): number {
    return this.fileNodes.findIndex((other) => other.getId() === picture.getId());
  }
}
