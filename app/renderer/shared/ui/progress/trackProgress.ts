import { currentWish } from '../../gestures';
import { SOME_WORK, zvProgress } from './zvProgress';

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
let shown: string | undefined;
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
      if (!running.delete(work)) return;
      // More of it may follow in the same turn.
      if (message === SOME_WORK) setTimeout(draw);
      else draw();
    },
  };
}

/** Shows that work of unknown length goes on, once it has taken a second. */
export async function showWhile<Result>(
  work: PromiseLike<Result>,
  message = SOME_WORK,
  since = performance.now(),
): Promise<Result> {
  let progress: TrackedWork | undefined;
  const patience = since + PATIENCE - performance.now();
  const timer = setTimeout(() => (progress = trackProgress(message, 0)), patience);
  const end = () => {
    clearTimeout(timer);
    progress?.end();
  };
  const signal = currentWish()?.until;
  signal?.addEventListener('abort', end);
  if (signal?.aborted) end();
  try {
    return await work;
  } finally {
    signal?.removeEventListener('abort', end);
    end();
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
  const works = [...running];
  // Whatever says more goes first.
  const next = works.find(({ message }) => message !== SOME_WORK) ?? works[0];
  if (next?.message !== shown) zvProgress.hide();
  shown = next?.message;
  if (!next) return;
  zvProgress.show(next.message, next.total);
  zvProgress.update(next.progressed);
}
