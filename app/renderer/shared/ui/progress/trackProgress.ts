import { zvProgress } from './zvProgress';

interface TrackedWork {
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
const PATIENCE = 1000;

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

/** Shows that work of unknown length goes on, once it has taken a second. */
export async function showWhile<Result>(
  work: PromiseLike<Result>,
  message = '正在处理',
): Promise<Result> {
  let progress: TrackedWork | undefined;
  const timer = setTimeout(() => (progress = trackProgress(message, 0)), PATIENCE);
  try {
    return await work;
  } finally {
    clearTimeout(timer);
    progress?.end();
  }
}

/** What a button does: a second press while the first is being carried out would do it twice. */
export function oneAtATime<Given extends unknown[]>(
  work: (...given: Given) => Promise<unknown>,
): (...given: Given) => Promise<void> {
  let isBusy = false;
  return async (...given) => {
    if (isBusy) return;
    isBusy = true;
    await showWhile(work(...given)).finally(() => (isBusy = false));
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
