import { WorkerLink } from '@base/worker';

/** In the order in which the pictures were sent. */
let waiting: ((weight: number) => void)[] = [];

const link = new WorkerLink<string, number>(
  'pictureWeight',
  (weights) => {
    for (const weight of weights) waiting.shift()?.(weight);
    if (waiting.length === 0) void link.close();
  },
  () => {
    for (const tell of waiting) tell(Infinity);
    waiting = [];
  },
);

/** As `pictureWeight` does, in a thread: no window waits for that. */
export function weighPicture(svg: string): Promise<number> {
  return new Promise((resolve) => {
    waiting.push(resolve);
    link.send(svg);
  });
}
