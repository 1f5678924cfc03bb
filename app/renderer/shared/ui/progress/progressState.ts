import { reactive } from 'vue';

/** A number of items, "%" for a share of a hundred, or 0 while it isn't known. */
export type ProgressTotal = number | '%';

/** How far a piece of work is. */
export interface Progress {
  progressed: number;
  total: ProgressTotal;
  /** Values of other types leave it as it is. */
  update(progressed?: number, total?: ProgressTotal): void;
}

export function createProgress(initialTotal?: ProgressTotal): Progress {
  const progress: Progress = reactive({
    progressed: 0,
    total: 0,
    update(progressed, total) {
      if (typeof total === 'number' || total === '%') progress.total = total;
      if (typeof progressed !== 'number') return;
      progress.progressed = progress.total === '%' ? Math.min(progressed, 100) : progressed;
    },
  });
  progress.update(0, initialTotal);
  return progress;
}

/** "45%" or "3/10"; empty while the total isn't known. */
export function progressText({ progressed, total }: Progress): string {
  if (total === 0) return '';
  return total === '%' ? `${progressed}%` : `${progressed}/${total}`;
}

/** From 0 to 100. */
export function progressPercent({ progressed, total }: Progress): number {
  if (total === '%') return progressed;
  return total === 0 ? 0 : Math.min(100, (progressed / total) * 100);
}
