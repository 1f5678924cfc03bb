import { zvProgressBox, type ProgressBoxOptions } from './zvProgressBox';

export interface BoxedWork {
  /** Ends when the user cancels, which takes the box away. */
  cancelled: AbortSignal;
  update(percent: number): void;
  /** May be called more than once. */
  end(): void;
}

interface Work extends ProgressBoxOptions {
  percent: number;
}

const running = new Set<Work>();
let shown: Work | undefined;

/**
 * Shows one long piece of work in the progress dialog. Of several at once it shows the newest, then
 * the one before; its button cancels only the one that it shows.
 */
export function trackInBox(
  look: Omit<ProgressBoxOptions, 'total' | 'showBtn' | 'cancel'>,
): BoxedWork {
  const cancelling = new AbortController();
  const end = () => {
    if (running.delete(work)) draw();
  };
  const cancel = () => {
    end();
    cancelling.abort();
  };
  const work: Work = { ...look, total: '%', percent: 0, cancel };
  running.add(work);
  draw();
  return {
    cancelled: cancelling.signal,
    update(percent) {
      work.percent = percent;
      draw();
    },
    end,
  };
}

function draw(): void {
  const newest = [...running].at(-1);
  if (newest !== shown) zvProgressBox.hide();
  shown = newest;
  if (!newest) return;
  const { percent, ...options } = newest;
  zvProgressBox.show(options);
  zvProgressBox.update(percent);
}
