import { zvProgress } from './zvProgress';

export interface TrackedWork {
  update(progressed: number): void;
  /** May be called more than once. */
  end(): void;
}

interface Work {
  message: string;
  total: number;
  progressed: number;
}

const running = new Set<Work>();
let shown: Work | undefined;

/**
 * Shows work over many items in the progress line. Of several at once the line tells of the oldest,
 * then of the next; no call fails, whatever others have done to the line meanwhile.
 */
export function trackProgress(message: string, total: number): TrackedWork {
  const work = { message, total, progressed: 0 };
  running.add(work);
  draw();
  return {
    update(progressed) {
      work.progressed = progressed;
      draw();
    },
    end() {
      if (running.delete(work)) draw();
    },
  };
}

function draw(): void {
  const [oldest] = running;
  if (oldest !== shown) zvProgress.hide();
  shown = oldest;
  if (!oldest) return;
  zvProgress.show(oldest.message, oldest.total);
  zvProgress.update(oldest.progressed);
}
