/** From the first byte up to, but not including, the second. */
export type ByteRange = [from: number, to: number];

/** Which bytes of a file are there: ranges in order that never touch each other. */
export class ByteRanges {
  private ranges: ByteRange[];

  constructor(ranges: readonly ByteRange[] = []) {
    this.ranges = [];
    for (const [from, to] of ranges) this.add(from, to);
  }

  add(from: number, to: number): void {
    if (to <= from) return;
    const first = this.ranges.findIndex((range) => range[1] >= from);
    if (first < 0) {
      this.ranges.push([from, to]);
      return;
    }
    let next = first;
    let merged: ByteRange = [from, to];
    while (next < this.ranges.length && this.ranges[next][0] <= to) {
      merged = [
        Math.min(merged[0], this.ranges[next][0]),
        Math.max(merged[1], this.ranges[next][1]),
      ];
      next += 1;
    }
    this.ranges.splice(first, next - first, merged);
  }

  /** Bytes from the start on without a gap. */
  get prefix(): number {
    const [first] = this.ranges;
    return first?.[0] === 0 ? first[1] : 0;
  }

  get total(): number {
    return this.ranges.reduce((sum, [from, to]) => sum + to - from, 0);
  }

  missing(size: number): ByteRange[] {
    const gaps: ByteRange[] = [];
    let position = 0;
    for (const [from, to] of this.ranges) {
      if (from > position) gaps.push([position, from]);
      position = to;
    }
    if (position < size) gaps.push([position, size]);
    return gaps;
  }

  toJSON(): ByteRange[] {
    return this.ranges;
  }
}
