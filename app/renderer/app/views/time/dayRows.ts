/*
 * Lays out days of pictures in rows of a given number of columns. The constructor fills two
 * parallel lists, one entry per row, from which all lookups read.
 */
import { toRaw } from 'vue';
import type { TimelineDayNode } from './timelineNodes';

export interface DaySection {
  day: TimelineDayNode;
  firstRow: number;
  rowCount: number;
}

/** The timeline in rows of one height: every day begins a new one. */
export class DayRows {
  private readonly starts: number[] = [];
  private readonly sections: DaySection[] = [];
  private readonly pictureCount: number = 0;

  constructor(days: readonly TimelineDayNode[], columns: number) {
    for (const day of days) {
      const { start, count } = toRaw(day);
      const section = { day, firstRow: this.count, rowCount: Math.ceil(count / columns) };
      for (let row = 0; row < section.rowCount; row += 1) {
        // With 3 columns, a day of 5 pictures from place 0 gets rows at 0 and 3; the next day's
        // first row starts at 5.
        this.starts.push(start + row * columns);
        this.sections.push(section);
      }
      this.pictureCount = start + count;
    }
  }

  get count(): number {
    return this.starts.length;
  }

  startOf(row: number): number {
    // Past the last row this is the end of all pictures.
    return this.starts[row] ?? this.pictureCount;
  }

  rowOf(place: number): number {
    let [low, high] = [0, this.count - 1];
    while (low < high) {
      // Rounded down, low 0 and high 1 would give 0 again and never end.
      const middle = Math.ceil((low + high) / 2);
      if (this.starts[middle]! <= place) low = middle;
      else high = middle - 1;
    }
    return low;
  }

  /** The days to which these rows belong. */
  sectionsOf(rows: readonly number[]): DaySection[] {
    // Rows of one day share one section object, so the set leaves it once.
    return [...new Set(rows.map((row) => this.sections[row]!))];
  }
}
